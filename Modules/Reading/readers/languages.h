// Models for the languages of a page.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace reading {

// Names of the models for the enabled languages (ZOV_LANGUAGES flags), joined by +; empty when there are none.
std::string model_names(const uint32_t *languages);
std::vector<std::string> single_models(const std::string &names);

// Whether one of these models has learnt an accented letter, because its language has it.
bool has_accented_letter(const std::string &names, char32_t letter);

// The enabled languages that cannot be read here, each with the package of its model: "Finnish (tesseract-ocr-fin)".
// None when not even English is found: the library may know another place for its models.
std::string missing_languages(const uint32_t *languages);

// Whether the model's file lies where models are looked for. False may only mean that the place is not known.
bool has_model(const std::string &name);
std::string path_of_model(const std::string &name);
// The bytes of that file; none when it is not there.
std::vector<char> read_model(const std::string &name);

// The shapes of a language's letters, for the older kind of recognition; they lie beside this library.
bool has_shapes(const std::string &name);
std::vector<char> read_shapes(const std::string &name);

// The characters of a zone's set, in UTF-8; empty for mask 0, which allows all.
std::string characters_of(uint32_t charsetMask);

} // namespace reading
