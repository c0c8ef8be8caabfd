// All settings as a text, and lines of such a text back into their settings.
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <unistd.h>

#include "OCRMGR/settings/setting_keys.h"
#include "chr.h"
#include "ocr.h"
#include "page.h"

namespace {

// A value for each key that no default has. Languages, bar codes and the texts for engines follow in the test.
const std::vector<std::string> CHANGED = {
    "Enabled Characters = Letters Only",
    "Languages Plus = \"* \"",
    "Numbers Plus = \"\"\" . \"",
    "Tradeoff = Fast",
    "Code Page = \"Windows Greek\"",
    "Rejection Symbol = \"* \"",
    "Missing Symbol = \"_ \"",
    "Decomp Method = 3",
    "NongriddedParse = No",
    "Force Single Column = Yes",
    "Default OCR Type = 9 Pin Dot Matrix",
    "Faxed Original = Yes",
    "Sure Text = Yes",
    "Text Size A = 30",
    "Text Size a = 20",
    "Proportional = 1",
    "Engine Selection = 4",
    "Time Out = -1",
    "Icr Box Height = 41",
    "Icr Box width = 42",
    "Icr Box Space = 43",
    "Icr Spaces = No",
    "Icr Method = Normal",
    "Icr Database = USA",
    "Noise Reduction = Yes",
    "Line Slope Correction = Yes",
    "Character Spaces = Equidistant",
    "Line Context = No Context",
    "Line Numbers = One Char",
    "Load Param File = Yes",
    "Line Space = 44",
    "Base Line = 45",
    "Space Minimum = 46",
    "Space Maximum = 47",
    "Zone Slope = 65535",
    "Accuracy = Firm",
    "Confidence = 48",
    "Space R = Yes",
    "Omr Fill = Yes",
    "Omr Frame = Yes",
    "Omr Sensity = Lowest",
    "Output Level = Drop Fromat",
    "Paper Size def = Predefined",
    "Paper Size = Legal",
    "Orientation = Landscape",
    "Output Language def = Predefined",
    "Output Language = Norwegian Nynorsk",
    "Retain Graphics = True Color",
    "Text in Boxes = Yes",
    "Page Margins def = Predefined",
    "Page Margins = 11,12,13,14",
    "Retain Page Breaks = No",
    "Table Method = Use Tabs",
    "Space Before def = Predefined",
    "Space Before = 15",
    "First Line Indent def = Predefined",
    "First Line Indent = -16",
    "Line Spacing def = Predefined",
    "Line Spacing = One and Half",
    "Alingment def = Predefined",
    "Alingment = Justify",
    "Fontname def = Predefined",
    "Font0 = \"Dingbats; small\"",
    "Font1 = \"Font One\"",
    "Font2 = \"Font Two\"",
    "Font3 = \"Font Three\"",
    "Font4 = \"Font Four\"",
    "Character Size = 17",
    "Retain Bold = No",
    "Retain Italic = No",
    "Retain Under = No",
    "AsnLanguage = Chinese Traditional",
    "AsnOutput Format = RTF",
    "AsnFull Character Set = Yes",
    "AsnDetailed Output in XML = Yes",
    "AsnVertPunc = Yes",
    "Spelling Language = Serbian (Cyrillic)",
    "Spell Checking = No",
    "Correction = No",
    "Suspection Level = 1",
    "User Dictionary = \"/tmp/My Words.usr\"",
    "Default Section = \"Names \"\"and\"\" more\"",
    "Vertical Dictionary = \"/tmp/Law; old.ext\"",
};

std::string read_file(const std::filesystem::path &path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

std::string settings()
{
    char *text = nullptr;
    REQUIRE(OcrGetSettings(&text) == ZOV_OK);
    const std::string copy = text;
    OcrFreeSettingsBuffer(text);
    return copy;
}

} // namespace

TEST_CASE("every setting survives the way through a text into another process")
{
    start_library();
    std::vector<std::string> lines = CHANGED;
    for (const SettingKey &key : setting_keys())
        if (key.part == SettingPart::BARCODES || key.part == SettingPart::LANGUAGES)
            lines.push_back(key.name + (*key.get(key) ? " = No" : " = Yes"));
        else if (key.part == SettingPart::ENGINE_TEXTS && key.name.substr(0, 2) != "Pi") // plug-ins have none
            lines.push_back(key.name + " = \"a=1; \"\"b c\"\" " + std::to_string(lines.size()) + "\"");
    for (const char *module : {"MTX", "KEL", "DOT", "BAR", "OMR", "HNR", "RER", "BRA", "MAT", "SEA", "DCMP", "GLK"})
        lines.push_back(std::string("m") + module + " = No");
    lines.insert(lines.end(), {"mPLUS2W = No", "mASN = No", "mPLUS3W = No"}); // the first two are one module

    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("settings." + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    {
        std::ofstream changed(folder / "changed", std::ios::binary);
        for (const std::string &line : lines)
            changed << line << "\r\n";
    }
    const auto pass = [&](const char *in, const char *out) {
        const std::string command = "./settings " + (folder / in).string() + " " + (folder / out).string() + " > " +
                                    (folder / "refused").string();
        REQUIRE(std::system(command.c_str()) == 0);
        CHECK(read_file(folder / "refused") == "");
        return read_file(folder / out);
    };
    const std::string text = pass("changed", "text");
    for (const std::string &line : lines) {
        CAPTURE(line);
        CHECK(text.find("\r\n" + line + "\r\n") != std::string::npos);
    }
    CHECK(pass("text", "again") == text);
    std::filesystem::remove_all(folder);
}

TEST_CASE("a settings line that is not understood changes nothing")
{
    start_library();
    const struct {
        const char *line;
        ZOVERR code;
    } cases[] = {
        {"", ZOV_OK},
        {"  ; Tradeoff = Fast", ZOV_OK},
        {"Tradeoff = Fast x", ZOV_UNKNOWN_KEY},
        {"Tradeoff =", ZOV_UNKNOWN_KEY},
        {"Time Out = soon", ZOV_UNKNOWN_KEY},
        {"Time Out = 99999999999", ZOV_UNKNOWN_KEY},
        {"EAN 8/13 = No, thanks", ZOV_UNKNOWN_KEY},
        {"Omnifont Ocr = 1200", ZOV_UNKNOWN_KEY},
        {"PirSpecParams = \"x\"", ZOV_UNKNOWN_KEY},
        {"Spelling Language = Elvish", ZOV_UNKNOWN_KEY},
        {"Rejection Symbol = \"abc\"", ZOV_UNKNOWN_KEY},
        {"Page Margins = 1,2,3", ZOV_UNKNOWN_KEY},
        {"= 3", ZOV_UNKNOWN_KEY},
        {"Font0 = \"open", ZOV_NO_MEMORY},
    };
    const std::string before = settings();
    for (const auto &c : cases) {
        CAPTURE(c.line);
        CHECK(OcrChangeSetting(c.line) == c.code);
        CHECK(settings() == before);
    }
    REQUIRE(OcrChangeSetting("\ttradeoff=fAST;er") == ZOV_OK);
    uint32_t tradeoff = 0;
    OcrGetMethod(&tradeoff);
    CHECK(tradeoff == 2);
    OcrSetMethod(0);
}
