// For whoever works on the layout: leaves out one step in all decompositions of the process, to measure what it is worth, and
// shows what each step left (bench/layout_steps.cpp draws it).
#pragma once

#include <span>

namespace decomp {

struct Context;

void LeaveOutStep(const char *name); // the name must stay; null runs everything again
bool StepRuns(const char *name);

// Is told of every step that has run, by the threads that lay out the page; null ends it.
void WatchSteps(void (*watch)(const char *step, const Context &));
void StepDone(const char *step, const Context &);

// A row in a table of steps: STEP names it as its function, and says when it runs if that is not always.
struct Step {
    const char *name;
    void (*run)(Context &);
    bool (*when)(const Context &) = [](const Context &) { return true; };
};
#define STEP(function, ...)                                                                                            \
    Step { #function, function __VA_OPT__(, ) __VA_ARGS__ }

void RunSteps(Context &, std::span<const Step>);

template <class Work>
void RunStep(const char *name, Context &c, Work work)
{
    if (!StepRuns(name))
        return;
    work(c);
    StepDone(name, c);
}

} // namespace decomp
