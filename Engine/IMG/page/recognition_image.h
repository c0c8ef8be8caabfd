// The black-and-white twin that an image keeps for recognition, and the pieces that build it.
#pragma once

#include <memory>

#include "img.h"
#include "stamps_over_print.h"

// What is known about the page that a part is cut from.
enum class Paper { UNKNOWN, PLAIN, FAINT_PRINT };

// A new black-and-white image of one rectangle. Null with the reason in the error word.
std::unique_ptr<CImage> binarize_rect(CImage &image, const RECT &rect, int32_t mode, uint16_t brightness,
                                      uint16_t threshold, int32_t enhancement, Paper paper = Paper::UNKNOWN);

// Binarises the text zones of a black-and-white image anew, each from its own part of the source. The enhancement must
// be the one that the image was made with, or its zones come back in another size. The zones of `stamps` leave the text
// below them as it is: their own words are read apart.
void binarize_zones(CImage &bin, CImage &source, uint16_t brightness, int32_t enhancement, Paper paper,
                    const StampsOverPrint &stamps = nullptr);
// Makes strokes of the dots in zones whose filling method says that they are such print: a page with a single number hardly shows
// it. Answers whether there were any; the page's greys do not fit the image then.
bool join_needle_zones(CImage &bin, CImage &source, uint16_t brightness, int32_t enhancement);
