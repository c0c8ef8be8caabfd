#include "pdf_fonts.h"

#include <algorithm>
#include <cairo-ft.h>

namespace {

constexpr double MEASURE_SIZE = 1000;
constexpr size_t MOST_FONTS = 16; // of one style; rare signs are then written in the first

} // namespace

PdfFont::PdfFont(const FontStyle &style, const std::u16string &characters)
{
    FcPattern *const wish = FcPatternCreate();
    FcPatternAddString(wish, FC_FAMILY, reinterpret_cast<const FcChar8 *>(style.family.c_str()));
    FcPatternAddInteger(wish, FC_WEIGHT, style.bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wish, FC_SLANT, style.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wish, FC_SCALABLE, FcTrue);
    if (!characters.empty()) {
        FcCharSet *const set = FcCharSetCreate();
        for (const char16_t character : characters)
            FcCharSetAddChar(set, character);
        FcPatternAddCharSet(wish, FC_CHARSET, set);
        FcCharSetDestroy(set);
    }
    FcConfigSubstitute(nullptr, wish, FcMatchPattern);
    FcDefaultSubstitute(wish);
    FcResult result = FcResultNoMatch;
    pattern_ = FcFontMatch(nullptr, wish, &result);
    FcPatternDestroy(wish);
    if (!pattern_)
        pattern_ = FcPatternCreate();

    face_ = cairo_ft_font_face_create_for_pattern(pattern_);
    start_measuring();
}

PdfFont::PdfFont(cairo_font_face_t *face) : pattern_(FcPatternCreate()), face_(face) { start_measuring(); }

void PdfFont::start_measuring()
{
    cairo_matrix_t size, plain;
    cairo_matrix_init_scale(&size, MEASURE_SIZE, MEASURE_SIZE);
    cairo_matrix_init_identity(&plain);
    cairo_font_options_t *const options = cairo_font_options_create();
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    measure_ = cairo_scaled_font_create(face_, &size, &plain, options);
    cairo_font_options_destroy(options);
}

PdfFont::~PdfFont()
{
    cairo_scaled_font_destroy(measure_);
    cairo_font_face_destroy(face_);
    FcPatternDestroy(pattern_);
}

bool PdfFont::has(const std::u16string &text) const
{
    FcCharSet *set = nullptr;
    return FcPatternGetCharSet(pattern_, FC_CHARSET, 0, &set) == FcResultMatch &&
           std::all_of(text.begin(), text.end(), [set](char16_t c) { return FcCharSetHasChar(set, c); });
}

double PdfFont::width(const std::string &utf8) const
{
    cairo_text_extents_t extents;
    cairo_scaled_font_text_extents(measure_, utf8.c_str(), &extents);
    return extents.x_advance / MEASURE_SIZE;
}

const PdfFont &PdfFonts::font_for(const FontStyle &style, const std::u16string &text)
{
    auto &fonts = fonts_[style];
    if (fonts.empty())
        fonts.push_back(std::make_unique<PdfFont>(style, u""));
    for (const auto &font : fonts) {
        if (font->has(text))
            return *font;
    }
    if (fonts.size() == MOST_FONTS)
        return *fonts.front();
    fonts.push_back(std::make_unique<PdfFont>(style, text));
    return fonts.back()->has(text) ? *fonts.back() : *fonts.front();
}
