#include "office.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <stdlib.h>
#include <unistd.h>

#include "address.h"
#include "child_process.h"
#include "fm.h"
#include "zovapi.h"
#include "zovcore.h"

namespace {

namespace fs = std::filesystem;

constexpr const char *FOLDER = "FOLDER";

class TemporaryFolder {
public:
    TemporaryFolder()
    {
        char parent[4096] = "";
        ZovGetTmpPath(parent, sizeof(parent));
        path_ = (fs::path(parent) / "documentXXXXXX").string();
        if (!mkdtemp(path_.data()))
            path_.clear();
    }
    ~TemporaryFolder()
    {
        std::error_code ignored;
        if (!path_.empty())
            fs::remove_all(path_, ignored);
    }
    TemporaryFolder(const TemporaryFolder &) = delete;
    TemporaryFolder &operator=(const TemporaryFolder &) = delete;

    const std::string &path() const { return path_; }

private:
    std::string path_;
};

std::string with_folder(std::string text, const std::string &folder)
{
    if (const size_t at = text.find(FOLDER); at != text.npos)
        text.replace(at, std::strlen(FOLDER), address_of(folder, "/"));
    return text;
}

// What a stream of a compound file holds from `place` on; less than asked for when it ends there.
std::string part_of(const std::string &file, const char *stream, uint32_t place, uint32_t size)
{
    FMInit(); // a host may have started nothing but the output
    CFMStream part((file + "|" + stream).c_str(), FM_READ | FM_DENY_WRITE);
    std::string bytes(size, '\0');
    uint32_t done = 0;
    if (part.Read(bytes.data(), size, place, done) != FM_OK)
        done = 0;
    bytes.resize(done);
    return bytes;
}

// Programs end with 0 also when the disk was full. A text begins with a table that tells how long it is.
bool is_whole_text(const std::string &file)
{
    constexpr uint32_t LENGTH_PLACE = 64;
    const std::string length = part_of(file, "WordDocument", LENGTH_PLACE, 4);
    if (length.size() < 4)
        return false;
    uint32_t bytes = 0;
    for (int i = 3; i >= 0; --i)
        bytes = bytes << 8 | uint8_t(length[size_t(i)]);
    return bytes > LENGTH_PLACE && part_of(file, "WordDocument", bytes - 1, 1).size() == 1;
}

// The last record of a sheet has the type 10 and no content.
bool is_whole_sheet(const std::string &file)
{
    for (const char *stream : {"Workbook", "Book"}) {
        CFMStream sheet((file + "|" + stream).c_str(), FM_READ | FM_DENY_WRITE);
        uint32_t size = 0;
        if (sheet.GetStreamSize(size) == FM_OK && size > 4)
            return part_of(file, stream, size - 4, 4) == std::string("\x0A\0\0\0", 4);
    }
    return false;
}

std::string read_file(const std::string &name)
{
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

ZOVERR failed(const OfficeProgram &program) { return ZovSetError(ZOV_TXT_ENTRIES, 0, program.path.c_str()); }

} // namespace

OfficeProgram word_program()
{
    constexpr int RESTART = 81; // at the first start in a new folder
    // The command starts another program, which would not end with the host.
    const std::string command = "/usr/bin/soffice";
    std::error_code missing;
    const std::string program = fs::canonical(command, missing).string() + ".bin";
    return {fs::exists(program, missing) ? program : command,
            "document.rtf",
            "result/document.doc",
            {std::string("-env:UserInstallation=file://") + FOLDER + "/profile", "--headless", "--norestore",
             "--nolockcheck", "--nodefault", "--convert-to", "doc:MS Word 97", "--outdir", "result", "document.rtf"},
            is_whole_text,
            RESTART};
}

OfficeProgram excel_program(ExcelFormat format, const std::string &language)
{
    const char *const type =
        format == ExcelFormat::EXCEL_5 ? "Gnumeric_Excel:excel_biff7" : "Gnumeric_Excel:excel_biff8";
    return {"/usr/bin/ssconvert",
            "document.xml",
            "result/document.xls",
            {"--import-type=Gnumeric_Excel:excel_xml", std::string("--export-type=") + type, "document.xml",
             "result/document.xls"},
            is_whole_sheet,
            0,
            std::chrono::seconds(180),
            {"WINDOWS_LANGUAGE=" + language}};
}

static std::string missing(const OfficeProgram &program)
{
    return access(program.path.c_str(), X_OK) == 0 ? "" : program.path;
}

std::string missing_word_program() { return missing(word_program()); }
std::string missing_excel_program() { return missing(excel_program(ExcelFormat::EXCEL_97)); }

ZOVERR write_with(const OfficeProgram &program, const char *name, const std::function<void(const Output &)> &write,
                  CONV_PROGRESS progress, int from)
{
    const TemporaryFolder folder;
    std::error_code code;
    if (folder.path().empty() || !fs::create_directory(folder.path() + "/result", code))
        return ZOV_FILE_NO_TEMP_NAME;
    const int written = (from + 100) / 2;
    const auto report = [=](int percent) { return progress && progress(percent) != 0; };
    const std::string source = folder.path() + "/" + program.source;
    if (const ZOVERR result = write_file(source.c_str(), write); result != ZOV_OK)
        return result;
    if (report(written))
        return ZOV_STOPPED;

    using child_process::Outcome;
    child_process::Program run{program.path, {}, {"GSETTINGS_BACKEND=memory"}, folder.path(), {}, 0};
    run.variables.insert(run.variables.end(), program.variables.begin(), program.variables.end());
    for (const char *variable : {"HOME", "TEMP", "TMP", "TMPDIR"})
        run.variables.push_back(std::string(variable) + "=" + folder.path());
    for (const std::string &argument : program.arguments)
        run.arguments.push_back(with_folder(argument, folder.path()));
    const auto once = [&] {
        return child_process::run_program(run, {}, {program.time}, [&] { return !report(written); });
    };
    Outcome outcome = once();
    const std::string result = folder.path() + "/" + program.result;
    const bool wantsRestart = outcome.end == Outcome::EXITED
                                  ? outcome.code == program.restart
                                  : outcome.end == Outcome::UNKNOWN && !program.is_whole(result);
    if (program.restart && wantsRestart)
        outcome = once();
    if (outcome.end == Outcome::STOPPED)
        return ZOV_STOPPED;
    if (outcome.end == Outcome::NOT_STARTED || outcome.end == Outcome::TIMED_OUT || !program.is_whole(result))
        return failed(program);
    return write_file(name, read_file(result));
}
