#include <doctest/doctest.h>
#include <string>

#include "qvkit/params.h"

namespace {

// The text handed out, freed.
std::string owned(char *text)
{
    std::string copy = text ? text : "(null)";
    free_value(text);
    return copy;
}

struct Case {
    const char *type;
    const char *text;
    const char *expected; // as read back; null when the text is refused
};

} // namespace

TEST_CASE("integer texts")
{
    const Case cases[] = {
        {nullptr, "3 + 4 * 2", "14"},
        {nullptr, "1 2 4", "7"},
        {nullptr, "   ", "0"},
        {nullptr, "0x10 - 020", "0"},
        {nullptr, "1 < 4", "16"},
        {nullptr, "1 << 4", nullptr},
        {nullptr, "7 / 0", nullptr},
        {nullptr, "-2147483647 - 1 / -1", "-2147483648"},
        {nullptr, "99999999999", "2147483647"},
        {nullptr, "b5", "32"},
        {nullptr, "bT", nullptr},
        {nullptr, "'A'", "65"},
        {nullptr, "T", "1"},
        {nullptr, "text", nullptr},
        {"unsigned", "-1", "4294967295"},
        {"unsigned", "4294967295", "4294967295"},
        {"bits: A, B", "67", "B | A | 64"},
        {"bits: A, B", "A|B", "B | A"},
        {"bits: A, B", "0", "0"},
        {"bits: NONE = 0, A, B, C = b5", "0", "NONE"},
        {"bits: NONE = 0, A, B, C = b5", "c A", "C | A"},
        {"bool", "yes", "YES"},
        {"bool", "2", "2"},
        {"bool", "maybe", nullptr},
        {"range: 0 10, 20 30", "15", nullptr},
        {"range: 0 10, 20 30", "25", "25"},
        {"unsigned range: 0 10", "-1", nullptr},
        {"declared_later", "TWO", "TWO"},
    };
    for (const Case &c : cases) {
        CAPTURE(c.type);
        CAPTURE(c.text);
        INT_THRESHOLD parameter("test_number", 5, nullptr, c.type);
        const THRESHOLD_TYPE later("declared_later", "enum: ONE = 1, TWO");
        CHECK(set_value("test_number", c.text, 0) == (c.expected != nullptr));
        CHECK(owned(get_value("test_number")) == (c.expected ? c.expected : "5"));
        CHECK(parameter.set_value(""));
        CHECK(parameter.match_default());
    }
}

TEST_CASE("float texts")
{
    FLOAT_THRESHOLD parameter("test_float", 0.5f, nullptr, "range: -1 1, 10.5 11");
    CHECK(set_value("test_float", "1 / 3", 0));
    CHECK(owned(parameter.get_value()) == "0.333333");
    CHECK_FALSE(parameter.set_value("2 * 3"));
    CHECK_FALSE(parameter.set_value("1 / 0"));
    CHECK(parameter.set_value("10 + .75"));
    CHECK(float(parameter) == 10.75f);
}

TEST_CASE("array texts")
{
    const Case cases[] = {
        {nullptr, R"("abc" "def")", R"("abcdef")"},
        {nullptr, R"("a" \n "b\")", R"("a"\n"b\")"},
        {nullptr, R"(-- the rest of it)", R"("the rest of it")"},
        {nullptr, R"("")", R"("")"},
        {nullptr, "\\x07 \\200 \\\"", R"(\a\xc8\")"},
        {"unicode", R"(L"ab" \u0151)", R"(L"ab"\u0151)"},
        {"unicode", R"(L"a"\u0022L"b")", R"(L"a"\u0022L"b")"},
        {"int", "1, -2 (0x10)", "1, -2, 16, 0"},
        {"int", "1 2 3 4 5", nullptr},
        {"int", "L 1", nullptr},
        {"float", "1.5 .25", "1.50000, 0.250000, 0.00000, 0.00000"},
        {"set: A, B, D", "[A] [d, 3]", "[A], [D], [3]"},
        {"set: A, B, D", "[4]", nullptr},
        {"set: A, B, D", "[A [B]]", nullptr},
        {"set: A, B, D", "5", "5, 0, 0, 0"},
    };
    for (const Case &c : cases) {
        CAPTURE(c.text);
        ARRAY_THRESHOLD parameter("test_array", nullptr, 16, nullptr, c.type);
        const std::string before = owned(parameter.get_value());
        CHECK(set_value("test_array", c.text, 0) == (c.expected != nullptr));
        CHECK(owned(get_value("test_array")) == (c.expected ? c.expected : before));
    }
}

TEST_CASE("an element of a set is set by its own name")
{
    ARRAY_THRESHOLD set("test_set", nullptr, 12, nullptr, "set: LEFT, MIDDLE, RIGHT");
    CHECK(set_value("middle", "yes", 0));
    CHECK(owned(get_value("MIDDLE")) == "YES");
    CHECK(owned(set.get_value()) == "[MIDDLE]");
    CHECK(set.get_int(1) == 1);
    CHECK_FALSE(set_value("nobody", "1", 0));
}

TEST_CASE("parameters are found by name, newest first, and tell of changes")
{
    static std::string calls;
    calls.clear();
    INT_THRESHOLD first("_test_global", 1), second("test_glob", 2);
    {
        INT_THRESHOLD newest("test_global", 3);
        CHECK(INT_THRESHOLD::find_by_name("test_global")->operator int() == 3);
    }
    CHECK(first.is_global());
    CHECK(INT_THRESHOLD::find_by_name("test_global")->operator int() == 1);
    CHECK(INT_THRESHOLD::find_by_name("_test_global") == nullptr);
    CHECK(INT_THRESHOLD::find_by_name("test_globular", 9)->operator int() == 2);

    second.add_callback([](INT_THRESHOLD *p) { calls += std::to_string(int(*p)) + ","; });
    second = 7;
    ++second;
    second.set_value("");
    second.set_value("none such");
    CHECK(calls == "2,7,8,2,");

    INT_THRESHOLD copy = second; // has its own value and is not registered
    copy = 9;
    CHECK(int(second) == 2);
    CHECK(calls == "2,7,8,2,");
}

TEST_CASE("a list parameter grows by texts")
{
    ARRAY_LIST_THRESHOLD names("test_list", nullptr, 8, nullptr, nullptr);
    CHECK(set_value("test_list", "\"one\"", 0));
    CHECK(names.add_raw("a long name"));
    ARRAY_IT each(get_list("test_list"));
    CHECK(owned(each.get_value()) == "\"one\"");
    each.next();
    CHECK(owned(each.get_value()) == "\"a long \"");
    CHECK(each.set_value(""));
    CHECK(names.operator&()->size() == 1);
    CHECK(clear_list("test_list"));
    CHECK(names.match_default());
}

TEST_CASE("declaration errors are reported")
{
    CHECK_THROWS_AS(ARRAY_THRESHOLD("test_odd", nullptr, 6, nullptr, "int"), char *);
    CHECK(ARRAY_THRESHOLD::find_by_name("test_odd") == nullptr);
}
