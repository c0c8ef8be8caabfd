// What a window shows: items in the order in which they came, drawn anew for every part and size.
#pragma once

#include <cairo.h>
#include <memory>
#include <string>
#include <vector>

#include "records.h"

struct View {
    float x0 = 0, y0 = 0, x1 = 1, y1 = 1;
    bool isYUp = false;

    // One scale for both directions, so that nothing is distorted.
    double scale(int width, int height) const { return std::min(width / double(x1 - x0), height / double(y1 - y0)); }
};

class Picture {
public:
    explicit Picture(const VIEWER_IMAGE &header);
    ~Picture();
    Picture(const Picture &) = delete;
    Picture &operator=(const Picture &) = delete;

    void set_line(int y, std::span<const uint8_t> bytes);
    void draw(cairo_t *out, double x, double y, double scale);

    const VIEWER_IMAGE header;

private:
    cairo_surface_t *reduced(double scale);

    cairo_surface_t *pixels_, *reduced_ = nullptr;
    double reducedTo_ = 0;
};

class Drawing {
public:
    void add(Record &record);
    void clear_from(size_t item);
    void remove_last() { clear_from(items_.empty() ? 0 : items_.size() - 1); }
    void draw(cairo_t *out, const View &view, int width, int height) const;

    // As a text window: the last lines that fit in.
    void draw_text(cairo_t *out, int height) const;
    std::string word_at(double x, double y, int height) const;

private:
    struct Item {
        VIEWER_OPERATION operation;
        float places[4] = {};
        uint32_t color = 0;
        std::string text = {};
        std::vector<float> points = {};
        std::shared_ptr<Picture> picture = {};
    };
    std::vector<std::string> last_lines(int height) const;

    std::vector<Item> items_;
};
