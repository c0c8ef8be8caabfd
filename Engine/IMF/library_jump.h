// The JPEG and PNG libraries leave by a jump when they fail. Work that calls them runs inside attempt(): neither the
// work nor a callback that may jump owns anything that needs a destructor.
#pragma once

#include <csetjmp>

// `errors` has a member `jump`, to which the library's error callback leaps; false when it did.
template <class Errors, class Work>
bool attempt(Errors &errors, const Work &work)
{
    if (setjmp(errors.jump))
        return false;
    work();
    return true;
}
