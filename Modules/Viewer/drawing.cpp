#include "drawing.h"

#include <algorithm>
#include <cmath>

#include "utf8.h"

namespace {

constexpr double LINE_HEIGHT = 16, LETTER_WIDTH = 8, MARGIN = 4; // of text windows

constexpr uint32_t PALETTE[] = {0x000000, 0xFFFFFF, 0xE00000, 0x00A000, 0x0000E0, 0xF0E000, 0x00C8C8,
                                0xE000E0, 0xFF8000, 0x8000C0, 0x805020, 0xFF90C0, 0x808000, 0x008080,
                                0x000080, 0x800000, 0x006000, 0x80C0FF, 0xC0C0C0, 0x909090, 0x505050};
constexpr uint32_t NOTHING = 21;

// False for the colour that draws nothing. The word holds an index, or red, green and blue above a zero.
bool set_color(cairo_t *out, uint32_t word)
{
    uint32_t color = (word >> 8 & 255) << 16 | (word >> 16 & 255) << 8 | word >> 24;
    if (word && word < 256) {
        if (word >= NOTHING)
            return false;
        color = PALETTE[word];
    }
    cairo_set_source_rgb(out, (color >> 16) / 255., (color >> 8 & 255) / 255., (color & 255) / 255.);
    return true;
}

std::string from_wide(std::span<const uint8_t> bytes)
{
    std::string text;
    for (size_t i = 0; i + 1 < bytes.size() && (bytes[i] || bytes[i + 1]); i += 2) {
        char32_t letter = char32_t(bytes[i] | bytes[i + 1] << 8);
        if (letter >> 10 == 0x36 && i + 3 < bytes.size()) {
            letter = 0x10000 + ((letter & 0x3FF) << 10 | (bytes[i + 2] | (bytes[i + 3] & 3) << 8));
            i += 2;
        }
        append_utf8(text, letter);
    }
    return text;
}

} // namespace

Picture::Picture(const VIEWER_IMAGE &header)
    : header(header), pixels_(cairo_image_surface_create(CAIRO_FORMAT_RGB24, header.width, header.height))
{
}

Picture::~Picture()
{
    cairo_surface_destroy(pixels_);
    cairo_surface_destroy(reduced_);
}

void Picture::set_line(int y, std::span<const uint8_t> bytes)
{
    const int width = std::max<int>(header.width, 0);
    if (y < 0 || y >= header.height || int64_t(bytes.size()) * 8 < int64_t(width) * header.bitsPerPixel)
        return;
    cairo_surface_flush(pixels_);
    uint8_t *const start = cairo_image_surface_get_data(pixels_);
    if (!start)
        return;
    auto *out = reinterpret_cast<uint32_t *>(start + ptrdiff_t(y) * cairo_image_surface_get_stride(pixels_));
    for (int x = 0; x < width; ++x) {
        const auto i = size_t(x);
        if (header.bitsPerPixel == 1)
            out[i] = bytes[i / 8] >> (7 - x % 8) & 1 ? 0xFFFFFF : 0;
        else if (header.bitsPerPixel == 8)
            out[i] = bytes[i] * 0x010101u;
        else
            out[i] = uint32_t(bytes[3 * i] << 16 | bytes[3 * i + 1] << 8 | bytes[3 * i + 2]);
    }
    cairo_surface_mark_dirty(pixels_);
    reducedTo_ = 0;
}

// Reducing a page takes long, and the same size is asked again and again.
cairo_surface_t *Picture::reduced(double scale)
{
    if (scale >= 1)
        return pixels_;
    if (scale == reducedTo_)
        return reduced_;
    cairo_surface_destroy(reduced_);
    reduced_ = cairo_image_surface_create(CAIRO_FORMAT_RGB24, std::max(int(header.width * scale), 1),
                                          std::max(int(header.height * scale), 1));
    cairo_t *const out = cairo_create(reduced_);
    cairo_scale(out, scale, scale);
    cairo_set_source_surface(out, pixels_, 0, 0);
    cairo_paint(out);
    cairo_destroy(out);
    reducedTo_ = scale;
    return reduced_;
}

void Picture::draw(cairo_t *out, double x, double y, double scale)
{
    scale *= header.scale;
    cairo_surface_t *const shown = reduced(scale);
    cairo_save(out);
    cairo_translate(out, x, y);
    if (scale >= 1)
        cairo_scale(out, scale, scale);
    cairo_set_source_surface(out, shown, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(out), CAIRO_FILTER_NEAREST);
    cairo_paint(out);
    cairo_restore(out);
}

void Drawing::add(Record &record)
{
    Item item{record.operation};
    switch (record.operation) {
    case VIEW_IMAGE_LINE: {
        const int y = record.take<int32_t>();
        if (!items_.empty() && items_.back().picture)
            items_.back().picture->set_line(y, record.rest());
        return;
    }
    case VIEW_IMAGE: item.picture = std::make_shared<Picture>(record.take<VIEWER_IMAGE>()); break;
    case VIEW_PEN:
    case VIEW_BRUSH:
    case VIEW_TEXT_COLOR: item.color = record.take<uint32_t>(); break;
    case VIEW_TEXT_FONT: item.text = record.text(); break;
    case VIEW_POLYGON:
        item.points.resize(std::min(size_t(record.take<uint32_t>()) * 2, record.rest().size() / 4));
        for (float &place : item.points)
            place = record.take<float>();
        break;
    case VIEW_WRITE:
    case VIEW_WRITE_WIDE:
        item.places[0] = record.take<float>();
        item.places[1] = record.take<float>();
        item.text = record.operation == VIEW_WRITE ? record.text() : from_wide(record.rest());
        break;
    default:
        for (float &place : item.places)
            place = record.take<float>();
    }
    items_.push_back(std::move(item));
}

void Drawing::clear_from(size_t item)
{
    items_.erase(items_.begin() + ptrdiff_t(std::min(item, items_.size())), items_.end());
}

void Drawing::draw(cairo_t *out, const View &view, int width, int height) const
{
    uint32_t pen = 0, brush = NOTHING, textColor = 0;
    double x = 0, y = 0;
    const double scale = view.scale(width, height);
    const auto toX = [&](float place) { return (place - view.x0) * scale; };
    const auto toY = [&](float place) { return (view.isYUp ? view.y1 - place : place - view.y0) * scale; };
    const auto finish = [&] {
        if (set_color(out, brush))
            cairo_fill_preserve(out);
        if (set_color(out, pen))
            cairo_stroke_preserve(out);
        cairo_new_path(out);
    };
    cairo_set_line_width(out, 1);
    cairo_set_font_size(out, 12);
    for (const Item &item : items_) {
        const float *const p = item.places;
        switch (item.operation) {
        case VIEW_PEN: pen = item.color; break;
        case VIEW_BRUSH: brush = item.color; break;
        case VIEW_TEXT_COLOR: textColor = item.color; break;
        case VIEW_TEXT_SIZE: cairo_set_font_size(out, std::clamp(double(p[0]), 1., 500.)); break;
        case VIEW_TEXT_FONT:
            cairo_select_font_face(out, item.text.c_str(), CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
            break;
        case VIEW_DRAW:
            if (set_color(out, pen)) {
                cairo_move_to(out, x, y);
                cairo_line_to(out, toX(p[0]), toY(p[1]));
                cairo_stroke(out);
            }
            [[fallthrough]];
        case VIEW_MOVE:
            x = toX(p[0]);
            y = toY(p[1]);
            break;
        case VIEW_RECTANGLE:
            cairo_rectangle(out, toX(p[0]), toY(p[1]), toX(p[2]) - toX(p[0]), toY(p[3]) - toY(p[1]));
            finish();
            break;
        case VIEW_ELLIPSE:
            cairo_save(out);
            cairo_translate(out, (toX(p[0]) + toX(p[2])) / 2, (toY(p[1]) + toY(p[3])) / 2);
            cairo_scale(out, std::max(std::abs(toX(p[2]) - toX(p[0])) / 2, 0.5),
                        std::max(std::abs(toY(p[3]) - toY(p[1])) / 2, 0.5));
            cairo_arc(out, 0, 0, 1, 0, 2 * M_PI);
            cairo_restore(out);
            finish();
            break;
        case VIEW_POLYGON:
            for (size_t i = 0; i + 1 < item.points.size(); i += 2)
                cairo_line_to(out, toX(item.points[i]), toY(item.points[i + 1]));
            cairo_close_path(out);
            finish();
            break;
        case VIEW_WRITE:
        case VIEW_WRITE_WIDE:
            if (set_color(out, textColor)) {
                cairo_move_to(out, toX(p[0]), toY(p[1]));
                cairo_show_text(out, item.text.c_str());
            }
            break;
        case VIEW_IMAGE:
            item.picture->draw(out, toX(item.picture->header.x), toY(item.picture->header.y), scale);
            break;
        default: break;
        }
    }
}

std::vector<std::string> Drawing::last_lines(int height) const
{
    std::vector<std::string> lines(1);
    for (const Item &item : items_)
        for (const char letter : item.text)
            if (letter == '\n')
                lines.emplace_back();
            else if (letter == '\t')
                lines.back().resize((lines.back().size() / 8 + 1) * 8, ' ');
            else
                lines.back() += letter;
    if (lines.back().empty())
        lines.pop_back();
    const size_t fitting = size_t(std::max((height - MARGIN) / LINE_HEIGHT, 1.));
    if (lines.size() > fitting)
        lines.erase(lines.begin(), lines.end() - ptrdiff_t(fitting));
    return lines;
}

void Drawing::draw_text(cairo_t *out, int height) const
{
    cairo_set_source_rgb(out, 0, 0, 0);
    cairo_select_font_face(out, "monospace", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(out, 13);
    cairo_text_extents_t letter;
    cairo_text_extents(out, "x", &letter);
    cairo_set_font_size(out, 13 * LETTER_WIDTH / std::max(letter.x_advance, 1.));
    double y = 0;
    for (const std::string &line : last_lines(height)) {
        cairo_move_to(out, MARGIN, y += LINE_HEIGHT);
        cairo_show_text(out, line.c_str());
    }
}

std::string Drawing::word_at(double x, double y, int height) const
{
    const std::vector<std::string> lines = last_lines(height);
    const auto line = size_t(std::max(y - MARGIN, 0.) / LINE_HEIGHT),
               column = size_t(std::max(x - MARGIN, 0.) / LETTER_WIDTH);
    if (line >= lines.size() || column >= lines[line].size() || lines[line][column] == ' ')
        return "";
    const size_t start = lines[line].rfind(' ', column) + 1;
    return lines[line].substr(start, lines[line].find(' ', column) - start);
}
