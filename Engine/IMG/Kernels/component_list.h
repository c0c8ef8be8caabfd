// Components as they grow from line to line.
//
// Each run either begins a component or extends those that it touches on the line above. Numbers rise in the order in
// which components begin, from the top line down and from the left; when two turn out to be one, the lower number
// stays. A component that stays therefore knows the first pixel of the leftmost run of its top line.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "qvkit/kernels.h"

struct Component {
    int32_t number; // its own, or that of the component it became a part of
    int32_t x;      // of the first run
    RECT box;
    int32_t around; // the component on the other side of its outline
    RUN last;       // the latest run
};

class ComponentList {
public:
    int32_t begin(const RUN &run, int32_t y, int32_t around = 0)
    {
        const int32_t number = int32_t(all_.size());
        all_.push_back({number, run.start, {run.start, y, run.end, y + 1}, around, run});
        return number;
    }

    void extend(int32_t number, const RUN &run, int32_t y)
    {
        Component &component = all_[number];
        component.box.left = std::min(component.box.left, run.start);
        component.box.right = std::max(component.box.right, run.end);
        component.box.bottom = y + 1;
        component.last = run;
    }

    int32_t find(int32_t number)
    {
        while (all_[number].number != number)
            number = all_[number].number = all_[all_[number].number].number;
        return number;
    }

    // Numbers as find() gives them. The run that joins the two must extend the result.
    int32_t join(int32_t a, int32_t b)
    {
        if (a == b)
            return a;
        if (a > b)
            std::swap(a, b);
        all_[b].number = a;
        RUnionRect(&all_[a].box, &all_[a].box, &all_[b].box);
        return a;
    }

    int32_t size() const { return int32_t(all_.size()); }
    const Component &operator[](int32_t number) const { return all_[number]; }
    bool stays(int32_t number) const { return all_[number].number == number; }

private:
    std::vector<Component> all_;
};

// The runs of a line, closed by one that lies behind everything, and the components they belong to.
struct NumberedRuns {
    RUN *runs;
    int32_t *numbers;

    static constexpr RUN END = {INT32_MAX, INT32_MAX};
};

// Numbers the runs of line y by those of the line above. reach is 1 when runs that only share a corner touch, else 0;
// begin(run, next) makes a new component, next being the first run above that ends behind the start of the new one.
template <int32_t reach, class Begin>
void number_runs(ComponentList &components, const NumberedRuns &above, const NumberedRuns &present, int32_t count,
                 int32_t y, Begin begin)
{
    int32_t next = 0;
    for (int32_t i = 0; i < count; i++) {
        const RUN run = present.runs[i];
        while (above.runs[next].end < run.start + 1 - reach)
            next++;
        if (above.runs[next].start >= run.end + reach) {
            present.numbers[i] = begin(run, next);
            continue;
        }
        int32_t number = components.find(above.numbers[next]);
        while (above.runs[next + 1].start < run.end + reach)
            number = components.join(number, components.find(above.numbers[++next]));
        components.extend(number, run, y);
        present.numbers[i] = number;
    }
}
