// Finds out which converters are there and which formats they write.
//
// Each converter module is asked once; its answers are kept in "CONVLIST.TXT" beside the library, so that later
// starts load nothing. That list is trusted for good, so it is kept only when every module has answered; one that
// cannot be asked is passed over until then. Where the folder cannot be written, every start asks again.

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "ATMTXT/converter_library.h"
#include "ATMTXT/format_table.h"
#include "Ground/whole_file.h"
#include "Platform/ascii.h"
#include "convmodule.h"
#include "zovfile.h"

namespace {

constexpr size_t MOST_EXTRA_FORMATS = 32;
constexpr size_t ANSWER_SIZE = 512; // what a converter may write without being told a size

struct Offer {
    std::string name, code, extension;
};

// The answers of a converter module.
class Answers {
public:
    explicit Answers(const ConverterEntry &entry) : ask_(reinterpret_cast<CONV_GETINFO>(entry.get())) {}

    uint32_t count() const { return uint32_t(std::max(ask_(CONV_COUNT, 0, nullptr), 0)); }
    std::string text(uint32_t what, uint32_t index) const
    {
        char text[ANSWER_SIZE] = {};
        ask_(what, index, text);
        text[ANSWER_SIZE - 1] = 0;
        return text;
    }

private:
    const CONV_GETINFO ask_;
};

struct ConverterLibrary {
    std::string file;
    std::vector<Offer> offers;
};

// The two families of converters, by the start of their file names.
struct Family {
    const char *pattern;
    const char *informationEntry;
};
constexpr Family FAMILIES[] = {{"W4W*.DLN", "WFWGetInfo"}, {"J3J*.DLN", "JTJGetInfo"}};

std::vector<std::string> find_files(const std::string &pattern)
{
    std::vector<std::string> files;
    int32_t search = 0;
    char name[ZOV_FILE_NAME_SIZE];
    for (ZOVERR code = ZovFindFirst(pattern.c_str(), &search, name); code == ZOV_OK; code = ZovFindNext(search, name))
        files.push_back(name);
    if (search)
        ZovFindClose(search);
    return files;
}

std::vector<ConverterLibrary> ask_converters(const std::string &folder, bool &allAnswered)
{
    std::vector<ConverterLibrary> libraries;
    allAnswered = true;
    for (const Family &family : FAMILIES) {
        for (const std::string &file : find_files(folder + family.pattern)) {
            ConverterEntry entry;
            if (find_converter(folder + file, family.informationEntry, entry) != ZOV_OK) {
                allAnswered = false;
                continue;
            }
            const Answers answers(entry);
            ConverterLibrary library{file, {}};
            for (uint32_t i = 0; i < answers.count(); ++i)
                library.offers.push_back(
                    {answers.text(CONV_NAME, i), answers.text(CONV_CODE, i), answers.text(CONV_EXTENSION, i)});
            libraries.push_back(library);
        }
    }
    release_converter();
    return libraries;
}

std::string next_line(std::istream &text)
{
    std::string line;
    std::getline(text, line);
    if (!line.empty() && line.back() == '\r')
        line.pop_back();
    return line;
}

// A library's file name, the number of its converters, and for each a line with name, code and extension.
std::vector<ConverterLibrary> read_list(const std::string &text)
{
    std::vector<ConverterLibrary> libraries;
    std::istringstream lines(text);
    for (std::string file = next_line(lines); !file.empty(); file = next_line(lines)) {
        ConverterLibrary library{file, {}};
        const long count = std::strtol(next_line(lines).c_str(), nullptr, 10);
        for (long i = 0; i < count && lines; ++i) {
            std::istringstream fields(next_line(lines));
            Offer offer;
            std::getline(fields, offer.name, '\t');
            std::getline(fields, offer.code, '\t');
            std::getline(fields, offer.extension, '\t');
            library.offers.push_back(offer);
        }
        libraries.push_back(library);
    }
    return libraries;
}

void write_list(const std::string &file, const std::vector<ConverterLibrary> &libraries)
{
    std::string text;
    for (const ConverterLibrary &library : libraries) {
        text += library.file + "\n" + std::to_string(library.offers.size()) + "\n";
        for (const Offer &offer : library.offers)
            text += offer.name + "\t" + offer.code + "\t" + offer.extension + "\n";
    }
    write_whole_file(file, text);
}

// Makes the known formats of an offer available; false when there is none.
bool mark_known(std::vector<Format> &formats, const ConverterLibrary &library, const Offer &offer)
{
    bool known = false;
    for (size_t i = 0; i < KNOWN_FORMATS.size(); ++i) {
        const KnownFormat &row = KNOWN_FORMATS[i];
        const char *reported = row.converterName ? row.converterName : row.name;
        if (offer.name == reported && offer.code == row.code && ascii::same(library.file, row.library)) {
            known = true;
            formats[i].available |= row.name != nullptr;
        }
    }
    return known;
}

} // namespace

std::vector<Format> find_formats(const std::string &folder)
{
    std::vector<Format> formats;
    for (const KnownFormat &row : KNOWN_FORMATS) {
        formats.push_back({row.name ? row.name : "", row.library, row.code, row.extension ? row.extension : "",
                           row.category, row.charsetKind, row.route, false, row.codeSet ? row.codeSet : ""});
    }

    const std::string listFile = folder + "CONVLIST.TXT";
    int32_t exists = 0;
    ZovAccess(listFile.c_str(), &exists);
    std::vector<ConverterLibrary> libraries;
    if (exists == 0) {
        std::string list;
        read_whole_file(listFile, list);
        libraries = read_list(list);
    } else {
        bool allAnswered;
        libraries = ask_converters(folder, allAnswered);
        if (allAnswered)
            write_list(listFile, libraries);
    }

    for (const ConverterLibrary &library : libraries) {
        const bool own = ascii::same(library.file.substr(0, 3), "J3J"); // our own converters read the result file
        for (const Offer &offer : library.offers) {
            if (!mark_known(formats, library, offer) && formats.size() < KNOWN_FORMATS.size() + MOST_EXTRA_FORMATS) {
                const std::string extension = offer.extension.empty() ? "DOC" : offer.extension;
                formats.push_back(
                    {offer.name, library.file, offer.code, extension, 1, 0, own ? Direct : ViaIcf, true, ""});
            }
        }
    }
    return formats;
}

std::string missing_program(const std::string &folder, const Format &format)
{
    ConverterEntry entry;
    const Family &family = FAMILIES[format.route == Direct];
    if (find_converter(folder + format.library, family.informationEntry, entry) != ZOV_OK)
        return ""; // its failure is told when it is to write
    const Answers answers(entry);
    for (uint32_t i = 0; i < answers.count(); ++i) {
        if (answers.text(CONV_CODE, i) == format.code) {
            const std::string program = answers.text(CONV_MISSING, i);
            return program.starts_with('/') ? program : ""; // converters that do not know the question may say anything
        }
    }
    return "";
}
