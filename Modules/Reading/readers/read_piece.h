// What a model reads in the picture of a line, or of a part of one.
#pragma once

#include "model.h"
#include "readers/line_picture.h"
#include "readers/mapped_file.h"
#include "readers/reader.h"

namespace reading {

// A model with the file that it reads. All threads share them.
struct LoadedModel {
    explicit LoadedModel(const std::string &path) : file(path), model(Model::read(file.bytes())) {}

    const MappedFile file;
    const std::shared_ptr<const Model> model;
};

// Null when there is none, or it is of a kind that is not known here.
std::shared_ptr<const LoadedModel> load_model(const std::string &name);

// `likelihoods`: what the model's network sees in its pixels.
CharacterLine read_piece(const SeenLine &seen, const Likelihoods &likelihoods, const Model &model,
                         const ReadingMode &mode);

} // namespace reading
