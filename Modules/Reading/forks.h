// What a fork does to this engine: the child has none of the threads that read, and whatever lock one of them held
// would stay locked there for ever. So a fork waits until no model is being loaded, and the child starts threads anew.
#pragma once

namespace reading {

// No fork while one exists; may end in another thread than it began in.
class Loading {
public:
    Loading();
    ~Loading();
    Loading(const Loading &) = delete;
    Loading &operator=(const Loading &) = delete;
};

} // namespace reading
