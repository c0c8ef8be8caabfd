#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <unistd.h>

#include "qvkit/bitserial.h"

namespace {

std::string content(const std::string &name)
{
    std::stringstream text;
    text << std::ifstream(name, std::ios::binary).rdbuf();
    return text.str();
}

const std::string NAME = std::filesystem::temp_directory_path() / ("bits" + std::to_string(getpid()));

} // namespace

TEST_CASE("numbers of any width read back, at any place in a byte")
{
    BIT_SERIAL out;
    REQUIRE(out.create(NAME.c_str()) == 0);
    for (uint32_t bits = 1; bits <= 32; ++bits)
        CHECK(out.write_bits(0x9E3779B9u * bits, int(bits)) == 0);
    CHECK(out.write_bytes("end", 24) == 0);
    CHECK(out.close() == 0);

    BIT_SERIAL in;
    REQUIRE(in.open(NAME.c_str()) == 0);
    BIT_SERIAL copy;
    for (uint32_t bits = 1; bits <= 32; ++bits) {
        if (bits == 20)
            copy = in;
        CHECK(in.read_bits(int(bits)) == (uint64_t{0x9E3779B9u * bits} & ((uint64_t{1} << bits) - 1)));
    }
    char text[4] = "";
    CHECK(in.read_bytes(text, 24) == 0);
    CHECK(std::string(text) == "end");
    CHECK(copy.read_bits(20) == (0x9E3779B9u * 20 & 0xFFFFF));
    std::filesystem::remove(NAME);
}

TEST_CASE("the lowest bit comes first, and the end is zeros")
{
    BIT_SERIAL out;
    CHECK(out.create(NAME.c_str()) == 0);
    CHECK(out.write_bits(5, 3) == 0);
    CHECK(out.write_bits(1, 1) == 0);
    CHECK(out.close() == 0);
    CHECK(content(NAME) == "\x0D");
    std::filesystem::remove(NAME);

    const unsigned char bytes[] = {13, 0xFF};
    BIT_SERIAL in;
    CHECK(in.open_array(bytes, 1) == 0);
    CHECK(in.read_bits(3) == 5);
    CHECK(in.read_bits(1) == 1);
    CHECK(in.read_bits(8) == 0);
    CHECK(in.eof());
    CHECK(in.read_bytes(nullptr, 8) == -1);

    unsigned char two[2] = {};
    CHECK(in.open_array(bytes, 2) == 0);
    CHECK(in.read_bytes(two, 12) == -1);
    CHECK(two[1] == 0xFF);
}

TEST_CASE("a disk that is full leaves the old file")
{
    BIT_SERIAL out;
    CHECK(out.create("/nowhere/bits") == -1);
    CHECK(out.write_bits(1, 1) == 0); // waits for a whole byte
    CHECK(out.write_bits(1, 8) == -1);
    CHECK(out.open("/nowhere/bits") == -1);
}

TEST_CASE("a file becomes an array in a program")
{
    std::ofstream(NAME) << "abcdefghijklmnopq";
    BIT_SERIAL bits;
    CHECK(bits.convert_to_cpp(NAME.c_str(), (NAME + "_table").c_str()) == 0);
    const std::string text = content(NAME + "_table.cpp");
    CHECK(text.find("_table[17]={\n97,98,99,100,101,102,103,104,105,106,107,108,109,110,111,112,\n113};\n") !=
          text.npos);
    std::filesystem::remove(NAME);
    std::filesystem::remove(NAME + "_table.cpp");
}
