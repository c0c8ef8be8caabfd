#include "office.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <stdlib.h>

#include "child_process.h"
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

std::string in_folder(std::string text, const std::string &folder)
{
    if (const size_t at = text.find(FOLDER); at != text.npos)
        text.replace(at, std::strlen(FOLDER), folder);
    return text;
}

// Both formats lie in a compound file. The word processor ends with 0 also when it wrote nothing.
bool read_compound_file(const std::string &name, std::string &contents)
{
    constexpr const char SIGNATURE[] = "\xD0\xCF\x11\xE0";
    std::ifstream file(name, std::ios::binary);
    contents.assign(std::istreambuf_iterator<char>(file), {});
    return contents.starts_with(SIGNATURE);
}

ZOVERR failed(const OfficeProgram &program) { return ZovSetError(ZOV_TXT_ENTRIES, 0, program.path); }

} // namespace

OfficeProgram word_program()
{
    return {"/usr/bin/soffice",
            "document.rtf",
            "result/document.doc",
            {std::string("-env:UserInstallation=file://") + FOLDER + "/profile", "--headless", "--norestore",
             "--nolockcheck", "--nodefault", "--convert-to", "doc:MS Word 97", "--outdir", "result", "document.rtf"}};
}

OfficeProgram excel_program(ExcelFormat format)
{
    const char *const type =
        format == ExcelFormat::EXCEL_5 ? "Gnumeric_Excel:excel_biff7" : "Gnumeric_Excel:excel_biff8";
    return {"/usr/bin/ssconvert",
            "document.xml",
            "result/document.xls",
            {"--import-type=Gnumeric_Excel:excel_xml", std::string("--export-type=") + type, "document.xml",
             "result/document.xls"}};
}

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

    child_process::Program run{program.path,  {}, {"HOME=" + folder.path(), "GSETTINGS_BACKEND=memory"},
                               folder.path(), {}, 0};
    for (const std::string &argument : program.arguments)
        run.arguments.push_back(in_folder(argument, folder.path()));
    const child_process::Limits limits{program.time};
    const child_process::Outcome outcome =
        child_process::run_program(run, {}, limits, [&] { return !report(written); });
    if (outcome.end == child_process::Outcome::STOPPED)
        return ZOV_STOPPED;
    std::string document;
    if (outcome.end == child_process::Outcome::NOT_STARTED || outcome.end == child_process::Outcome::TIMED_OUT ||
        !read_compound_file(folder.path() + "/" + program.result, document))
        return failed(program);
    return write_file(name, document);
}
