// The one way to an engine of the recognition library: its remarks stay out of the host's standard error, no fork happens
// while its models load, and threads that want the same model share the bytes of its file.
#pragma once

#include <memory>
#include <string>
#include <tesseract/baseapi.h>

namespace reading {

enum class ModelKind {
    NETWORKS,    // of one language or several, joined by +
    SHAPES,      // of the letters of one language
    ORIENTATION, // tells scripts and the way up of a page: "osd"
};

// Null when a model cannot be loaded.
std::unique_ptr<tesseract::TessBaseAPI> open_engine(const std::string &models, ModelKind kind);

// The last file's bytes are kept for further threads, until nobody reads any more.
void forget_model_file();

} // namespace reading
