#pragma once

// The language of the recognised text: the one that words are checked in or, when that is found out word by word,
// the first that is enabled; -1 none.
int text_language();

// The number that documents use for a recognition language; 0 when they have none.
int output_language(int language);
