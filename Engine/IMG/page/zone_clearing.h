// The lines (or columns) of a page at which zones begin and end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "imgapi.h"
#include "qvkit/kernels.h"

// What changes on the way: zones begin and end, in the order of lines (or columns).
struct ImgClearContext {
    struct Event {
        int32_t at, zone;
        bool ends;
    };

    int32_t line = 0;
    size_t next = 0;
    std::vector<Event> events;
    std::vector<SpanRecord> spans; // to be cleared in the lines until the next event
    std::vector<int32_t> active;
    std::vector<RECT> zones;
    int32_t width = 0, depth = 1;
    uint8_t padding = 0;

    void add_span(int32_t left, int32_t right);
    void rebuild_spans();
};
