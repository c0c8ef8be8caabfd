// Which calls into the recognition library come from here. Functions of it that have faster twins here
// (own_networks.cpp, look_alikes.cpp, line_pictures.cpp) take the twin for these only: whoever else uses the library in
// this process gets its own.
#pragma once

namespace reading {

// The calling thread works for us while one of these lives.
class OwnCalls {
public:
    OwnCalls();
    ~OwnCalls();
    OwnCalls(const OwnCalls &) = delete;
    OwnCalls &operator=(const OwnCalls &) = delete;

private:
    int &count_;
};

bool is_own_call();

} // namespace reading
