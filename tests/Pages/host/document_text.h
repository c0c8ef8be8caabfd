// What a reader sees in a document, with spaces in the place of all that is no text.
#pragma once

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

enum class Markup { NONE, HTML, ALTO, RTF };

// Other characters are left out: formats write them in their own ways.
inline void append_ascii(std::string &text, long character)
{
    if (character > 0 && character < 0x80)
        text += char(character);
}

inline std::string without_entities(std::string_view text)
{
    std::string plain;
    for (size_t at = 0; at < text.size(); ++at) {
        const size_t end = text[at] == '&' ? text.find(';', at) : text.npos;
        if (end == text.npos) {
            plain += text[at];
            continue;
        }
        const std::string name(text.substr(at + 1, end - at - 1));
        if (name[0] == '#')
            append_ascii(plain, name[1] == 'x' ? std::strtol(&name[2], nullptr, 16) : std::atol(&name[1]));
        else
            plain += ' ';
        at = end;
    }
    return plain;
}

inline std::string text_of_html(std::string_view html)
{
    std::string text;
    bool isTag = false;
    for (const char c : html.substr(std::min(html.find("<body"), html.size()))) {
        isTag |= c == '<';
        text += isTag ? ' ' : c;
        isTag &= c != '>';
    }
    return without_entities(text);
}

inline std::string text_of_alto(std::string_view xml)
{
    constexpr std::string_view WORD = " CONTENT=\"";
    std::string text;
    for (size_t at = 0; (at = xml.find(WORD, at)) != xml.npos;) {
        at += WORD.size();
        text.append(xml.substr(at, xml.find('"', at) - at)) += ' ';
    }
    return without_entities(text);
}

inline std::string text_of_rtf(std::string_view rtf)
{
    constexpr std::array<std::string_view, 8> NO_TEXT = {"fonttbl", "colortbl", "stylesheet", "info",
                                                         "pict",    "sp",       "generator",  "shprslt"};
    std::string text;
    std::vector<bool> passed = {false}; // for each open group
    for (size_t at = 0; at < rtf.size(); ++at) {
        if (rtf[at] == '{') {
            passed.push_back(passed.back());
        } else if (rtf[at] == '}') {
            passed.pop_back();
        } else if (rtf[at] != '\\') {
            if (!passed.back())
                text += rtf[at];
        } else if (std::isalpha(rtf[++at])) {
            const size_t start = at;
            while (std::isalpha(rtf[at]))
                ++at;
            const std::string_view word = rtf.substr(start, at - start);
            char *end = nullptr;
            const long value = std::strtol(&rtf[at], &end, 10);
            const bool hasValue = end > &rtf[at] && rtf[at] != ' ' && rtf[at] != '\n';
            at += hasValue ? size_t(end - &rtf[at]) : 0;
            if (std::ranges::find(NO_TEXT, word) != NO_TEXT.end())
                passed.back() = true;
            if (word == "u" && !passed.back()) {
                append_ascii(text, value);
                at += rtf[at] == '?'; // for readers that know no Unicode
            } else if (!passed.back()) {
                text += ' ';
            }
            at -= rtf[at] != ' ';
        } else if (rtf[at] == '\'') {
            if (!passed.back())
                append_ascii(text, std::strtol(std::string(rtf.substr(at + 1, 2)).c_str(), nullptr, 16));
            at += 2;
        } else if (rtf[at] == '*') {
            passed.back() = !rtf.substr(at + 1).starts_with("\\shpinst"); // text boxes are written in one
        }
    }
    return text;
}

inline std::string text_of(std::string_view document, Markup markup)
{
    switch (markup) {
    case Markup::HTML: return text_of_html(document);
    case Markup::ALTO: return text_of_alto(document);
    case Markup::RTF: return text_of_rtf(document);
    default: return std::string(document);
    }
}

// Its letters and figures: signs may be set in other ways.
inline std::string core_of(std::string_view word)
{
    std::string core;
    std::ranges::copy_if(word, std::back_inserter(core),
                         [](char c) { return static_cast<unsigned char>(c) < 0x80 && std::isalnum(c); });
    return core;
}

inline std::vector<std::string> words_of(std::string_view text)
{
    std::vector<std::string> words;
    for (size_t at = 0, end; at < text.size(); at = end + 1) {
        end = std::min(text.find_first_of(" \t\r\n\f", at), text.size());
        if (std::string core = core_of(text.substr(at, end - at)); !core.empty())
            words.push_back(std::move(core));
    }
    return words;
}
