// Measures two pieces of work in turn, so that a noisy machine slows both, and prints the ratio of the best rounds.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace bench {

template <class Work>
double milliseconds(const Work &work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Prints a line and gives how many times as fast `ours` is.
template <class Ours, class Peer>
double compare(const char *name, const Ours &ours, const Peer &peer, int rounds = 9)
{
    double bestOurs = 1e30, bestPeer = 1e30;
    for (int round = 0; round < rounds; ++round) {
        bestOurs = std::min(bestOurs, milliseconds(ours));
        bestPeer = std::min(bestPeer, milliseconds(peer));
    }
    std::printf("%-44s %9.3f ms  peer %9.3f ms  %6.2f times as fast\n", name, bestOurs, bestPeer, bestPeer / bestOurs);
    return bestPeer / bestOurs;
}

} // namespace bench
