// Codes of two wide bars in five whose spaces say nothing (Airline, Industrial), or take turns with the bars (Matrix).
#pragma once

#include <string>
#include <vector>

struct Digits {
    std::string text;
    float start, end; // along the runs
};

enum class TwoOfFive { airline, industrial, matrix };

// runs: white and black in turn, from white to white. Both directions are tried.
std::vector<Digits> read_two_of_five(const std::vector<float> &runs, TwoOfFive kind);
