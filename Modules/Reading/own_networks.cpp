// Puts our networks in the place of the recognition library's own, which halves the time to read a page.
//
// The library calls the functions that load and run a network through the dynamic linker, which finds the ones here
// first. What is not known here goes on to the library; should a later version call other functions, all that is lost is
// the time.
#include <algorithm>
#include <dlfcn.h>
#include <map>
#include <mutex>
#include <pthread.h>
#include <shared_mutex>
#include <string_view>
#include <tesseract/baseapi.h>

#include "library_types.h"
#include "network.h"
#include "own_calls.h"

namespace reading {
namespace {

// By the library's object for them. They stay, as the library's lists of words do, for the next engine.
class KnownNetworks {
public:
    // Whatever lay in this place before is gone.
    void set(const void *place, const std::vector<char> &bytes)
    {
        std::lock_guard lock(mutex_);
        const auto [network, isNew] = networks_.try_emplace(bytes);
        if (isNew)
            network->second = Network::read(bytes);
        places_[place] = network->second.get();
    }
    void forget(const void *place)
    {
        std::lock_guard lock(mutex_);
        places_.erase(place);
    }
    const Network *find(const void *place)
    {
        std::shared_lock lock(mutex_);
        const auto found = places_.find(place);
        return found == places_.end() ? nullptr : found->second;
    }

private:
    std::shared_mutex mutex_;
    std::map<std::vector<char>, std::shared_ptr<const Network>> networks_; // by the bytes of their file
    std::map<const void *, const Network *> places_;
};

KnownNetworks *all = nullptr; // threads may still read when the process ends

KnownNetworks &known_networks()
{
    static std::once_flag once;
    std::call_once(once, [] {
        all = new KnownNetworks;
        // In a child, the lock may be held by a thread that does not exist there.
        pthread_atfork(nullptr, nullptr, [] { all = new KnownNetworks; });
    });
    return *all;
}

bool is_known_version()
{
    const std::string_view version = tesseract::TessBaseAPI::Version();
    return version.starts_with("5.3.") || version.starts_with("5.4.") || version.starts_with("5.5.");
}

std::vector<char> read_all(tesseract::TFile &file)
{
    constexpr size_t PART = 1 << 18;
    std::vector<char> bytes;
    for (size_t count = PART; count == PART;) {
        bytes.resize(bytes.size() + PART);
        count = file.FRead(bytes.data() + bytes.size() - PART, 1, PART);
        bytes.resize(bytes.size() - PART + count);
    }
    file.Rewind();
    return bytes;
}

Grid picture_of(const tesseract::NetworkIO &input)
{
    const tesseract::StrideMap &map = input.map;
    if (!input.inBytes || map.count != 1 || input.bytes.columns != 1)
        return {};
    Grid picture(map.height, map.width, 1);
    std::copy_n(input.bytes.values, picture.size(), picture.values.get());
    return picture;
}

// False when the library has to do it.
bool run(const void *place, const tesseract::NetworkIO &input, tesseract::NetworkIO &output)
{
    const Network *network = known_networks().find(place);
    const Likelihoods read = network ? network->run(picture_of(input)) : Likelihoods();
    if (read.steps == 0)
        return false;
    output.ResizeToMap(false, {1, 1, read.steps, {read.steps, read.steps, 1}, {1}, {read.steps}}, read.codes);
    for (int i = 0; i < read.steps; ++i)
        output.WriteTimeStep(i, &read.values[size_t(i) * size_t(read.codes)]);
    return true;
}

} // namespace
} // namespace reading

namespace tesseract {

// Also called for each layer in turn.
Network *Network::CreateFromFile(TFile *file)
{
    static const auto load = reinterpret_cast<decltype(&CreateFromFile)>(
        dlsym(RTLD_NEXT, "_ZN9tesseract7Network14CreateFromFileEPNS_5TFileE"));
    static const bool known = reading::is_known_version();
    thread_local bool within = false;
    if (!known || !reading::is_own_call())
        return load(file);
    const bool whole = !within;
    const std::vector<char> bytes = whole ? reading::read_all(*file) : std::vector<char>();
    within = true;
    Network *network = load(file);
    if (whole) {
        within = false;
        reading::known_networks().set(network, bytes);
    } else {
        reading::known_networks().forget(network);
    }
    return network;
}

void Series::Forward(bool debug, const NetworkIO &input, const TransposedArray *turned, NetworkScratch *scratch,
                     NetworkIO *output)
{
    using Function =
        void (*)(Series *, bool, const NetworkIO &, const TransposedArray *, NetworkScratch *, NetworkIO *);
    constexpr const char *NAME =
        "_ZN9tesseract6Series7ForwardEbRKNS_9NetworkIOEPKNS_15TransposedArrayEPNS_14NetworkScratchEPS1_";
    static const auto forward = reinterpret_cast<Function>(dlsym(RTLD_NEXT, NAME));
    if (!reading::is_own_call() || !reading::run(this, input, *output))
        forward(this, debug, input, turned, scratch, output);
}

} // namespace tesseract
