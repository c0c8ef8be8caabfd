// The one way to an engine of the recognition library: its remarks stay out of the host's standard error, and no fork
// happens while its models load.
#pragma once

#include <memory>
#include <string>
#include <tesseract/baseapi.h>

namespace reading {

enum class ModelKind {
    LAYOUT,      // none: it only finds lines
    NETWORKS,    // of one language or several, joined by +; for those that are not known here
    SHAPES,      // of the letters of one language
    ORIENTATION, // tells scripts and the way up of a page: "osd"
};

// Null when a model cannot be loaded.
std::unique_ptr<tesseract::TessBaseAPI> open_engine(const std::string &models, ModelKind kind);

} // namespace reading
