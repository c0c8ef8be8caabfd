// Names, codes and units in Latin letters on Korean pages.
//
// The Korean model knows no such letter: it takes "SCSI" for "5091", and overlooks "exit". What it is not sure of, and ink
// that it left out, the English model reads by itself.
#pragma once

#include <functional>

#include "sign_places.h"

namespace asian {

// What the English model reads in a part of a line's picture, from one column to another.
using ReadLetters = std::function<reading::CharacterLine(int from, int to)>;

void put_in_latin(reading::CharacterLine &line, const SignPlaces &places, const ReadLetters &read);

} // namespace asian
