// Every dictionary of the process.
//
// The registry stands between the first start and the last stop; dictionaries stay in it till then, also closed ones.
// Whoever got a dictionary from here may use it even after that.
#pragma once

#include <memory>
#include <vector>

#include "Spell/dictionary.h"

namespace spell {

using DictionaryPointer = std::shared_ptr<Dictionary>;

struct WordList;
void start_registry(const std::vector<WordList> &lists); // as dictionaries that are not opened yet
void stop_registry();
bool registry_started();

std::vector<DictionaryPointer> registered_dictionaries();
DictionaryPointer find_dictionary(HDICT handle); // null when it is not registered
bool language_has_dictionary(int32_t language);

} // namespace spell
