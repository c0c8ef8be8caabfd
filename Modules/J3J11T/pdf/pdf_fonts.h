// Installed fonts for PDF files: for a style, the one that has all characters of a word where there is one.
#pragma once

#include <cairo.h>
#include <fontconfig/fontconfig.h>
#include <map>
#include <memory>
#include <string>
#include <vector>

struct FontStyle {
    std::string family;
    bool bold = false, italic = false;

    auto operator<=>(const FontStyle &) const = default;
};

class PdfFont {
public:
    // The installed font nearest to the style; nearest of those with these characters, should there be any.
    PdfFont(const FontStyle &style, const std::u16string &characters);
    explicit PdfFont(cairo_font_face_t *face); // takes it over
    ~PdfFont();
    PdfFont(const PdfFont &) = delete;
    PdfFont &operator=(const PdfFont &) = delete;

    bool has(const std::u16string &text) const;
    cairo_font_face_t *face() const { return face_; }
    // Of the text in a size of 1.
    double width(const std::string &utf8) const;

private:
    void start_measuring();

    FcPattern *pattern_ = nullptr;
    cairo_font_face_t *face_ = nullptr;
    cairo_scaled_font_t *measure_ = nullptr;
};

class PdfFonts {
public:
    const PdfFont &font_for(const FontStyle &style, const std::u16string &text);

private:
    std::map<FontStyle, std::vector<std::unique_ptr<PdfFont>>> fonts_;
};
