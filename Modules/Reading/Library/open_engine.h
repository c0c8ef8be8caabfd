// The one way to an engine of the recognition library: its remarks stay out of the host's standard error, and no fork
// happens while its models load.
#pragma once

#include <memory>
#include <string>
#include <tesseract/baseapi.h>

namespace reading {

enum class ModelKind {
    LAYOUT,      // none: it only finds lines
    SHAPES,      // of the letters of one language
    ORIENTATION, // tells scripts and the way up of a page: "osd"
};

// Null when its model cannot be loaded.
std::unique_ptr<tesseract::TessBaseAPI> open_engine(const std::string &model, ModelKind kind);

// For a process that ends without stopping its engines: calls `stop` while the library beneath still has its models.
// Wanted before the first engine is opened.
void stop_at_exit(void (*stop)());

} // namespace reading
