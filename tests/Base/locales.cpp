// A host's locale changes no meaning: the C library alone would refuse "0.5" in German, and take "info" for another
// word than INFO in Turkish.
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <doctest/doctest.h>
#include <filesystem>
#include <string>

#include "Ground/settext.h"
#include "Platform/ascii.h"
#include "Platform/files.h"
#include "qvkit/params.h"

namespace {

// The locale, made for this test, until the end of the scope.
class HostLocale {
public:
    explicit HostLocale(const std::string &name) : folder_(std::filesystem::temp_directory_path() / ("locale." + name))
    {
        std::filesystem::create_directories(folder_);
        const std::string made = (folder_ / (name + ".UTF-8")).string();
        const std::string command = "localedef -i " + name + " -f UTF-8 " + made + " >/dev/null 2>&1";
        setenv("LOCPATH", folder_.c_str(), 1);
        set_ = std::system(command.c_str()) == 0 && std::setlocale(LC_ALL, (name + ".UTF-8").c_str());
    }
    ~HostLocale()
    {
        std::setlocale(LC_ALL, "C");
        unsetenv("LOCPATH");
        std::filesystem::remove_all(folder_);
    }
    explicit operator bool() const { return set_; }

private:
    std::filesystem::path folder_;
    bool set_;
};

std::string owned(char *text)
{
    const std::string copy = text;
    free_value(text);
    return copy;
}

void check_meanings()
{
    FLOAT_THRESHOLD share("test_share", 0.25f);
    CHECK(share.set_value("0.5 + 1.5e-2"));
    CHECK(owned(share.get_value()) == "0.515000");
    ARRAY_THRESHOLD pair("test_pair", nullptr, 8, nullptr, "float");
    CHECK(pair.set_value("1.5, .25"));
    CHECK(owned(pair.get_value()) == "1.50000, 0.250000");
    INT_THRESHOLD level("test_level", 0, nullptr, "enum: ERROR, INFO");
    CHECK(level.set_value("info"));

    const SettingName keys[] = {{1, "Deskew"}, {2, "Invert"}};
    int32_t key = 0, value = 0;
    CHECK(SettingsTextLoadLine("invert = yes"));
    CHECK(SettingsTextParseKey(&key, keys, 2));
    CHECK(SettingsTextExpectChar('=') == 0);
    CHECK(SettingsTextParseBool(&value));
    CHECK(key == 2);
    CHECK(value == 1);

    CHECK(platform::find_files("/ETC/../etc/PASSWD").size() == 0);
    CHECK(platform::find_files("/etc/GROUP").size() == 1);
}

} // namespace

TEST_CASE("settings mean the same in every host")
{
    check_meanings();
    for (const char *name : {"de_DE", "tr_TR"}) {
        CAPTURE(name);
        const HostLocale locale(name);
        if (!locale) {
            MESSAGE("This locale cannot be made here (package locales).");
            continue;
        }
        check_meanings();
    }
}

TEST_CASE("floats are written with six digits and a point")
{
    const struct {
        double value;
        const char *text;
    } cases[] = {{0, "0.00000"},       {-0.5, "-0.500000"},       {1.0 / 3, "0.333333"}, {123456, "123456."},
                 {1e6, "1.00000e+06"}, {999999.5, "1.00000e+06"}, {1e-4, "0.000100000"}, {1e-5, "1.00000e-05"}};
    for (const auto &c : cases)
        CHECK(ascii::float_text(c.value) == c.text);

    for (const char *refused : {"", ",5", "inf", "1e50", "x"}) {
        CAPTURE(refused);
        float value = 7;
        const char *at = refused;
        CHECK_FALSE(ascii::take_float(at, value));
        CHECK(at == refused);
    }
}
