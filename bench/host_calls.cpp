// Every function of zovapi.h, called while a page is in long work: from the progress callback, from a second thread that the
// callback waits for, and in a child that the callback forks.
//
//   bench_host_calls             all long calls, one function in each; a quarter of an hour
//   bench_host_calls quick       all functions in each long call; some seconds
//   bench_host_calls WORK WAY    one of them: bench_host_calls recognise child
//
// Nothing may crash or hang, and a long call that answers 0 has the result that it has alone, unless the function is there
// to change it. Each pair runs in a process of its own, which goes on behind a function that ended it.
#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <string_view>
#include <sys/mman.h>
#include <sys/wait.h>
#include <thread>
#include <type_traits>
#include <unistd.h>
#include <vector>

#include "host_work.h"

using namespace host;

namespace {

constexpr unsigned PATIENCE = 40; // seconds for a function, and for a long call, on a busy machine

// ---- what the functions are given ----

HIMG subject = nullptr; // the page in work, or one that lies beside

int32_t no_more(int32_t) { return 0; }
int32_t no_more_pages(int32_t, void *) { return 0; }

// Room for anything that a pointer may lead to, filled with zeros; a page that a function hands out is freed.
template <class Type>
struct Argument {
    alignas(16) std::array<char, 8192> room{};
    Type value()
    {
        if constexpr (std::is_same_v<Type, HIMG>)
            return subject;
        else if constexpr (std::is_same_v<Type, PROC_CALLBACKFN>)
            return no_more;
        else if constexpr (std::is_same_v<Type, SCAN_PAGE_CALLBACKFN>)
            return no_more_pages;
        else if constexpr (std::is_same_v<Type, LPCALLBACKFN> || std::is_same_v<Type, LPCALLBACKFN2>)
            return nullptr;
        else if constexpr (std::is_pointer_v<Type>)
            return reinterpret_cast<Type>(room.data());
        else
            return Type(1);
    }
    ~Argument()
    {
        if constexpr (std::is_same_v<Type, HIMG *>)
            if (const HIMG image = *reinterpret_cast<HIMG *>(room.data()))
                ZovFreeImg(image);
    }
};

template <class Result, class... Types>
void call(Result (*function)(Types...))
{
    std::tuple<Argument<Types>...> arguments;
    std::apply([&](auto &...argument) { function(argument.value()...); }, arguments);
}

struct Function {
    const char *name;
    std::function<void()> call;
};

const std::vector<Function> FUNCTIONS = {
#define FUNCTION(name) {#name, [] { call(name); }},
#include "host_functions.inc"
#undef FUNCTION
};

// Those that take back what others handed out are given nothing; some do more with a real name.
const std::vector<Function> OWN_ARGUMENTS = {
    {"ZovFreeImgArea", [] { ZovFreeImgArea(nullptr); }},
    {"ZovFreeLetters", [] { ZovFreeLetters(subject, nullptr); }},
    {"ZovFilterImg",
     [] {
         HIMG none = nullptr;
         ZovFilterImg(&none, 1);
     }},
    {"ZovSetTimeOut", [] { ZovSetTimeOut(180000); }},
    {"ZovSetTextFormat", [] { ZovSetTextFormat("HTML 4.0"); }},
    {"ZovLoadImgEx",
     [] {
         HIMG page = nullptr;
         uint32_t none = 0;
         ZovLoadImgEx(&page, &none);
         if (page)
             ZovFreeImg(page);
     }},
};

void call_function(const Function &function)
{
    const auto own = std::find_if(OWN_ARGUMENTS.begin(), OWN_ARGUMENTS.end(),
                                  [&](const Function &one) { return !std::strcmp(one.name, function.name); });
    (own == OWN_ARGUMENTS.end() ? function : *own).call();
}

// Whether a result may be another one after it.
bool changes_results(std::string_view name)
{
    for (const char *part : {"Set", "Load", "Quit", "Init", "Abort", "Change", "Put", "Clear", "Delete", "Process",
                             "Free", "Recognize", "TestZone", "Test", "Scan", "Maintenance"})
        if (name.find(part) != name.npos)
            return true;
    return false;
}

// ---- the disturbance ----

enum Way { CALLBACK, THREAD, CHILD };
const char *const WAYS[] = {"callback", "thread", "child"};

struct Disturbance {
    Way way = CALLBACK;
    size_t next = 0, end = 0;   // functions to call
    int reports = 0, first = 2; // the report at which it begins
    bool busy = false;
};
// A child that is ended by a function leaves the others to the next child.
Disturbance &disturbance =
    *new (mmap(nullptr, sizeof(Disturbance), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Disturbance;

// For whoever watches this process.
void tell(const char *what, const char *name) { dprintf(STDOUT_FILENO, "%s %s\n", what, name); }

void begin(const Function &function)
{
    tell("calls", function.name);
    alarm(PATIENCE);
}

const Work *inWork = nullptr;
uint64_t alone = 0; // what it gives without disturbance

ZOVERR work(const Work &one, uint64_t &result, bool disturbed);

// Calls them; then some children do the long call themselves.
void in_child(const std::function<void()> &callAll)
{
    constexpr size_t WORKERS = 8; // one child in so many
    const bool calledMany = disturbance.end - disturbance.next > 1;
    const bool works =
        calledMany || (disturbance.next % WORKERS == 0 && !changes_results(FUNCTIONS[disturbance.next].name));
    alarm(0); // the child has its own
    const pid_t child = fork();
    if (child == 0) {
        ZovSetCBProgMon(nullptr);
        callAll();
        uint64_t result = 0;
        if (works && (work(*inWork, result, false) != ZOV_OK || result != alone))
            tell("does not work after", FUNCTIONS[disturbance.next - 1].name);
        exit(0); // as programs end that know nothing of their parent
    }
    int status = 0;
    waitpid(child, &status, 0);
    alarm(PATIENCE);
    if (WIFSIGNALED(status))
        tell(WTERMSIG(status) == SIGALRM ? "hangs" : "crashes", FUNCTIONS[disturbance.next - 1].name);
}

ZOVERR progress(PROGRESSMONITOR *)
{
    Disturbance &now = disturbance;
    if (now.busy || ++now.reports < now.first)
        return ZOV_OK;
    now.busy = true; // functions that report themselves
    const auto callAll = [&now] {
        while (now.next < now.end) {
            const Function &function = FUNCTIONS[now.next++];
            begin(function);
            call_function(function);
        }
    };
    if (now.way == CALLBACK)
        callAll();
    else if (now.way == THREAD)
        std::thread(callAll).join();
    else
        while (now.next < now.end)
            in_child(callAll);
    ZovSetCBProgMon(progress);
    now.busy = false;
    return ZOV_OK;
}

// One long call; answers what it did, and whether it reported anything.
ZOVERR work(const Work &one, uint64_t &result, bool disturbed)
{
    reset_settings();
    alarm(PATIENCE);
    subject = one.page();
    disturbance.reports = 0;
    disturbance.busy = false;
    ZovSetCBProgMon(disturbed ? progress : nullptr);
    const ZOVERR code = one.work(subject, result);
    ZovSetCBProgMon(nullptr);
    ZovFreeImg(subject);
    return code;
}

// All functions from `first` on, in this process.
int go_through(const Work &one, Way way, size_t first, bool quick)
{
    if (std::string_view(one.name) == "convert" || std::string_view(one.name) == "pdf")
        make_files();
    inWork = &one;
    uint64_t result = 0;
    if (const ZOVERR code = work(one, alone, false); code != ZOV_OK) {
        tell("needs", one.name);
        return 0;
    }
    disturbance.way = way;
    for (disturbance.next = first; disturbance.next < FUNCTIONS.size();) {
        const size_t before = disturbance.next;
        disturbance.end = quick ? FUNCTIONS.size() : before + 1;
        const ZOVERR code = work(one, result, true);
        if (disturbance.next == before) {
            tell("silent", one.name);
            return 0;
        }
        bool mayDiffer = way != CHILD && quick;
        for (size_t i = before; i < disturbance.next; ++i)
            mayDiffer |= way != CHILD && changes_results(FUNCTIONS[i].name);
        if (code == ZOV_OK && result != alone && !mayDiffer)
            tell("spoils", FUNCTIONS[disturbance.next - 1].name);
        if (code != ZOV_OK && !mayDiffer)
            tell("stops", FUNCTIONS[disturbance.next - 1].name);
        if (work(one, result, false) != ZOV_OK || result != alone)
            tell("leaves damage", FUNCTIONS[disturbance.next - 1].name);
    }
    return 0;
}

// ---- whoever watches ----

size_t number_of(const std::string &name)
{
    return size_t(
        std::find_if(FUNCTIONS.begin(), FUNCTIONS.end(), [&](const Function &one) { return name == one.name; }) -
        FUNCTIONS.begin());
}

int watch(const std::string &self, const Work &one, Way way, bool quick)
{
    int faults = 0;
    for (size_t first = 0; first < FUNCTIONS.size();) {
        const std::string command = self + " -" + (quick ? "q " : "w ") + one.name + ' ' + WAYS[way] + ' ' +
                                    std::to_string(first) + " 2>/dev/null";
        std::FILE *output = popen(command.c_str(), "r");
        std::string last;
        for (char line[256]; std::fgets(line, sizeof line, output);) {
            const std::string text(line, std::strcspn(line, "\n"));
            if (text.compare(0, 6, "calls ") == 0) {
                last = text.substr(6);
            } else {
                faults += text.compare(0, 5, "needs") != 0;
                std::printf("%s, %s: %s\n", one.name, WAYS[way], text.c_str());
            }
        }
        const int status = pclose(output);
        if (status == 0)
            break;
        const int signal = WIFSIGNALED(status) ? WTERMSIG(status) : WEXITSTATUS(status) - 128;
        std::printf("%s, %s: %s %s (%d)\n", one.name, WAYS[way], last.c_str(), signal == SIGALRM ? "hangs" : "crashes",
                    signal);
        std::fflush(stdout);
        ++faults;
        if (last.empty())
            break;
        first = number_of(last) + 1;
    }
    return faults;
}

} // namespace

int main(int count, char **arguments)
{
    const std::vector<std::string> given(arguments + 1, arguments + count);
    const auto named = [&](size_t at, const std::string &name) { return given.size() <= at || given[at] == name; };
    if (!given.empty() && given[0][0] == '-') {
        make_folder();
        int code = 0;
        for (const Work &one : WORKS)
            for (const Way way : {CALLBACK, THREAD, CHILD})
                if (named(1, one.name) && named(2, WAYS[way]))
                    code = go_through(one, way, std::stoul(given[3]), given[0] == "-q");
        fs::current_path("/");
        fs::remove_all(folder);
        std::fflush(stdout);
        _exit(code);
    }
    const bool quick = !given.empty() && given[0] == "quick";
    const std::string self = fs::canonical("/proc/self/exe");
    std::atomic<int> faults = 0;
    std::vector<std::thread> watchers;
    for (const Work &one : WORKS) {
        watchers.emplace_back([&] {
            for (const Way way : {CALLBACK, THREAD, CHILD})
                if (quick || (named(0, one.name) && named(1, WAYS[way])))
                    faults += watch(self, one, way, quick);
        });
        if (!quick)
            watchers.back().join();
    }
    for (std::thread &watcher : watchers)
        if (watcher.joinable())
            watcher.join();
    std::printf("%d faults\n", int(faults));
    return faults != 0;
}
