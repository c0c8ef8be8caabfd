// Text files line by line.
#include "Ground/file_layer.h"
#include "zovfile.h"

char *ZovReadTextLine(char *buffer, int32_t size, uint32_t handle)
{
    int32_t length = 0;
    while (length < size - 1) {
        char next;
        uint32_t got = 0;
        if (ZovRead(handle, &next, 1, &got) != ZOV_OK)
            return nullptr;
        if (!got) { // the last line may lack its end
            if (!length)
                return nullptr;
            next = '\n';
        }
        if (next == '\n' && length && buffer[length - 1] == '\r')
            --length;
        buffer[length++] = next;
        if (next == '\n')
            break;
    }
    if (size > 0)
        buffer[length] = 0;
    return buffer;
}
