// The sections of a user dictionary, and the files that keep them.
//
// read_user_words(file, code set) takes any of five kinds of file: sections, or a list of words, one a line, as internal
// codes, UTF-16, UTF-8 or 8-bit text. A list has one section, "[Default]". save_user_words() writes what other programs
// read; the old file stays until the new one is complete.
#pragma once

#include "Spell/section.h"

namespace spell {

enum class WordFile { SECTIONS, CODES, BYTES, UTF8, UTF16 };
enum class SaveAs : uint32_t { SECTIONS, BYTES, UTF16, AS_LOADED, CONTEXTS };

constexpr char DEFAULT_SECTION[] = "[Default]";
constexpr char DEFAULT_CODE_SET[] = "Windows Ansi";

struct UserWords {
    std::vector<std::unique_ptr<Section>> sections; // two may have the same name; the first is found
    WordFile kind = WordFile::SECTIONS;             // as which they were read
    std::string languageLine;                       // first line of a list that tells its code set by it
    std::string codeSet;                            // in which a list was read; empty: the default set

    size_t find(std::string_view name) const; // sections.size() when there is none
    Section &add_section(std::string name);
};

// The code set may be empty: UTF-8 where the text is that, else the default set. A file that ends too early gives what
// it holds.
ZOVERR read_user_words(const std::string &file, const std::string &codeSet, UserWords &words);
ZOVERR save_user_words(const UserWords &words, const std::string &file, SaveAs format, const std::string &codeSet);

} // namespace spell
