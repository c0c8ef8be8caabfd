// Documents of all kinds, and what they make of a page that nobody edits.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string_view>
#include <utility>

#include "page_words.h"

namespace fs = std::filesystem;

inline std::string folder; // of this process alone

// In text that flows, a paragraph that goes on behind another zone is joined.
enum Look { AS_READ, FLOWING, WITH_PICTURES };

struct Format {
    const char *name, *file;
    Markup markup;
    Look look;
};
constexpr std::string_view ROWS = "Text - Comma Delimited";
constexpr Format FORMATS[] = {{"Text - Standard", "page.txt", Markup::NONE, FLOWING},
                              {ROWS.data(), "page.csv", Markup::NONE, FLOWING},
                              {"XML", "page.xml", Markup::ALTO, AS_READ},
                              {"Adobe PDF with image on text", "page.pdf", Markup::NONE, AS_READ},
                              {"HTML Level 3", "page.htm", Markup::HTML, FLOWING},
                              {"HTML 4.0", "page.html", Markup::HTML, WITH_PICTURES},
                              {"RTF Word 97", "page.rtf", Markup::RTF, WITH_PICTURES},
                              {"Open eBook 1.0", "page.opf", Markup::HTML, WITH_PICTURES},
                              {"Rich Text Format for Windows", "windows.rtf", Markup::RTF, WITH_PICTURES}};

inline std::string contents(const std::string &file)
{
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

inline std::string write_document(const Format &format, ZOVERR &code)
{
    const std::string document = folder + format.file, ending = fs::path(document).extension(),
                      text = document + (ending == ".pdf" ? ".txt" : ".html");
    ZovSetTextFormat(format.name);
    code = ZovConvert2Doc((folder + "page.result").c_str(), document.c_str());
    if (ending == ".pdf" && std::system(("pdftotext -raw '" + document + "' '" + text + "'").c_str()) != 0)
        return "no PDF";
    return text_of(contents(ending == ".pdf" || ending == ".opf" ? text : document), format.markup);
}

inline ZOVERR write_result(HIMG page)
{
    const std::string result = folder + "page.result";
    ZovRemove(result.c_str());
    return ZovWriteRDFile(page, result.c_str());
}

inline bool is_picture(const ZONE &zone) { return zone.type == ZONE_PICTURE || zone.type == ZONE_LARGE_PICTURE; }

// Of a page that nobody edits.
struct Print {
    Words words;
    std::vector<RECT> lines;
    std::vector<RECT> inPictures; // words that documents show as a part of the page
};

inline HIMG load(const std::string &file, bool prepared)
{
    HIMG page = nullptr;
    ZovLoadImgFilePage(file.c_str(), 0, &page);
    IMG_INFO info{};
    ZovGetImgInfo(page, &info);
    const bool liesOnSide = file.find("on-side") != file.npos;
    if (prepared || liesOnSide || info.xres != info.yres) // the lines of a fax lie one upon the other
        ZovPreprocessImg(page);
    return page;
}

inline const Print &print_of(const std::string &file, bool prepared)
{
    static std::map<std::pair<std::string, bool>, Print> known;
    const auto [place, isNew] = known.try_emplace({file, prepared});
    Print &print = place->second;
    if (!isNew)
        return print;
    const HIMG page = load(file, prepared);
    ZovLocateZones(page, nullptr);
    ZovRecognize(page, ".");
    print.words = read_words(page);
    bool isOpen = false;
    for (const Word &word : print.words) {
        if (!isOpen)
            print.lines.emplace_back();
        print.lines.back() = Hull(print.lines.back(), word.place);
        isOpen = !word.endsLine;
    }
    write_result(page);
    std::set<std::string> missing; // of two equal words nobody knows which
    for (const Format &format : FORMATS) {
        ZOVERR code = ZOV_OK;
        const Difference difference(print.words, write_document(format, code));
        for (const Word &word : difference.missing())
            missing.insert(word.text);
    }
    for (const Word &word : print.words)
        if (missing.contains(word.text))
            print.inPictures.push_back(word.place);
    int32_t zones = 0;
    ZovGetZoneCount(page, &zones);
    for (int32_t i = 0; i < zones; ++i) { // white words on a photograph are misread in another way each time
        ZONE zone{};
        ZovGetZoneInfo(page, &zone, i);
        if (is_picture(zone))
            print.inPictures.push_back(zone.rect);
    }
    ZovFreeImg(page);
    return print;
}
