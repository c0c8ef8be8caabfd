// A file begins with the number of its parts, and where each begins: -1 for one that is missing. The parts follow in order.
#include "model.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <string_view>

#include "utf8.h"

namespace reading {
namespace {

// The values are places in the table at the start of the file, so their order matters. PARTS is
// 23, one more than the last place used, and the least that a file must have.
enum Part : size_t { NETWORK = 17, PUNCTUATION, WORDS, NUMBERS, SIGNS, CODES, PARTS };

// The parts point into the file and copy nothing. If the table does not fit, all are empty; a
// missing part is empty too.
std::array<std::span<const char>, PARTS> parts_of(std::span<const char> file)
{
    constexpr uint32_t MOST = 100; // more in files of the other byte order
    std::array<std::span<const char>, PARTS> parts;
    uint32_t count = 0;
    if (file.size() < sizeof count)
        return parts;
    std::memcpy(&count, file.data(), sizeof count);
    if (count < PARTS || count > MOST || file.size() < sizeof count + count * sizeof(int64_t))
        return parts;
    size_t end = file.size();
    // Goes backwards, since a part ends where the next existing one begins. In a file of 500
    // bytes, places 100, -1 and 300 give 100 to 300, nothing, and 300 to 500.
    for (size_t i = count; i-- > 0;) {
        int64_t place;
        std::memcpy(&place, file.data() + sizeof count + i * sizeof place, sizeof place);
        // A place behind the start of a later part counts as missing, so no part can have a
        // negative length.
        if (place < 0 || size_t(place) > end)
            continue;
        if (i < PARTS)
            parts[i] = file.subspan(size_t(place), end - size_t(place));
        end = size_t(place);
    }
    return parts;
}

// Takes the text before the first end and drops that sign as well; without one, it takes all that
// is left. Fields that are missing from a line thus come out empty.
std::string_view take_until(std::string_view &text, char end)
{
    const size_t length = std::min(text.find(end), text.size());
    const std::string_view taken = text.substr(0, length);
    text.remove_prefix(std::min(length + 1, text.size()));
    return taken;
}

bool is_written_without_spaces(std::string_view script)
{
    constexpr std::string_view SCRIPTS[] = {"Han", "Hiragana", "Katakana", "Thai", "Hangul"};
    return std::find(std::begin(SCRIPTS), std::end(SCRIPTS), script) != std::end(SCRIPTS);
}

// A line for each sign: its text, its kinds as a number in hexadecimal digits, its measures, its script, and more.
std::vector<Sign> read_signs(std::span<const char> part, bool &hasSpaces)
{
    constexpr int DIGIT = 8;
    std::string_view text(part.data(), part.size());
    const std::string_view first = take_until(text, '\n');
    size_t count = 0;
    std::from_chars(first.data(), first.data() + first.size(), count);
    std::vector<Sign> signs;
    while (signs.size() < count && !text.empty()) {
        std::string_view line = take_until(text, '\n'), name = take_until(line, ' ');
        const std::string_view kinds = take_until(line, ' ');
        std::string_view script = take_until(line, ' ');
        if (script.find(',') != script.npos) // measures, which lines for spaces lack
            script = take_until(line, ' ');
        int kind = 0;
        // Digits that cannot be read leave the 0.
        std::from_chars(kinds.data(), kinds.data() + kinds.size(), kind, 16);
        Sign sign{{}, (kind & DIGIT) != 0, !is_written_without_spaces(script)};
        // The first sign is the space, whatever its line calls it.
        if (signs.empty())
            name = " ";
        while (!name.empty())
            sign.text += take_character(name);
        // Must come in as true. A single sign of Thai, say, turns it off for all, while Hangul
        // makes no words but leaves it on.
        hasSpaces &= sign.makesWords || script == "Hangul";
        signs.push_back(std::move(sign));
    }
    return signs;
}

} // namespace

std::unique_ptr<const Codes> Codes::read(std::span<const char> file, int signs)
{
    constexpr int32_t LONGEST = 9, LARGEST = 0xFFFF;
    // Once the file is too short, this gives -1 and empties the rest, so all later calls give -1
    // as well. The checks of length and code turn -1 down, which is how a file that was cut off is
    // noticed.
    const auto take = [&](auto value) {
        if (file.size() < sizeof value) {
            file = {};
            return decltype(value)(-1);
        }
        std::memcpy(&value, file.data(), sizeof value);
        file = file.subspan(sizeof value);
        return value;
    };
    auto codes = std::make_unique<Codes>();
    if (take(int32_t()) != signs)
        return nullptr;
    for (int sign = 0; sign < signs; ++sign) {
        const bool own = take(int8_t()) > 0;
        const int32_t length = take(int32_t());
        if (length < 0 || length > LONGEST)
            return nullptr;
        std::vector<int> all(size_t(length), 0);
        for (int &code : all) {
            code = take(int32_t());
            if (code < 0 || code > LARGEST)
                return nullptr;
            codes->count_ = std::max(codes->count_, code + 1);
        }
        if (all.empty())
            continue;
        // Several signs can have the same codes. The first keeps them until one that is marked as
        // own takes over; the prefixes are there already.
        const auto [known, isNew] = codes->signs_.try_emplace(all, sign);
        if (!isNew) {
            if (own)
                known->second = sign;
            continue;
        }
        codes->longest_ = std::max(codes->longest_, length);
        const std::span<const int> whole(all);
        // Codes 5, 8, 2 are entered from behind: 2 as a last one after 5, 8, then 8 as a next one
        // after 5, then 5 as a next one at the beginning.
        for (size_t i = all.size(); i-- > 0;) {
            const std::span<const int> before = whole.first(i);
            Prefix &prefix = before.empty() ? codes->first_ : codes->prefixes_[{before.begin(), before.end()}];
            std::vector<int> &list = i + 1 == all.size() ? prefix.last : prefix.next;
            if (std::find(list.begin(), list.end(), all[i]) == list.end())
                list.push_back(all[i]);
        }
    }
    std::sort(codes->first_.next.begin(), codes->first_.next.end());
    for (auto &[before, prefix] : codes->prefixes_)
        std::sort(prefix.next.begin(), prefix.next.end());
    // Single codes get a table of their own, which spares the search in sign_of. Those that only
    // occur in longer sequences have NO_SIGN.
    codes->signOfCode_.assign(size_t(codes->count_), NO_SIGN);
    for (const auto &[all, sign] : codes->signs_)
        if (all.size() == 1)
            codes->signOfCode_[size_t(all[0])] = sign;
    return codes;
}

// Gives null if no known sequence goes on after these codes, even if they are a whole sign
// themselves.
const Codes::Prefix *Codes::after(std::span<const int> codes) const
{
    if (codes.empty())
        return &first_;
    const auto found = prefixes_.find(codes);
    return found == prefixes_.end() ? nullptr : &found->second;
}

// A single code must be below count(), since it is looked up without a check.
int Codes::sign_of(std::span<const int> codes) const
{
    if (codes.size() == 1)
        return signOfCode_[size_t(codes[0])];
    const auto found = signs_.find(codes);
    return found == signs_.end() ? NO_SIGN : found->second;
}

std::shared_ptr<const Model> Model::read(std::span<const char> file)
{
    const auto parts = parts_of(file);
    auto model = std::make_shared<Model>();
    model->network = Network::read(parts[NETWORK]);
    if (!model->network)
        return nullptr;
    model->hasSpaces = true;
    // Comes before the codes, which are turned down unless they are for just as many signs.
    model->signs = read_signs(parts[SIGNS], model->hasSpaces);
    model->codes = Codes::read(parts[CODES], int(model->signs.size()));
    model->noCode = model->network->no_code();
    // The network must have an output for each code and for noCode: with codes up to 110 and 111
    // for none, at least 112.
    if (model->signs.empty() || !model->codes ||
        model->network->codes() < std::max(model->codes->count(), model->noCode + 1))
        return nullptr;
    model->words = WordLists(WordGraph(parts[PUNCTUATION]), WordGraph(parts[WORDS]), WordGraph(parts[NUMBERS]));
    return model;
}

} // namespace reading
