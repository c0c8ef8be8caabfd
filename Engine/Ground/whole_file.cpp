#include "Ground/whole_file.h"

#include "Ground/guard.h"
#include "Ground/replace_file.h"
#include "zovfile.h"

ZOVERR read_whole_file(const std::string &name, std::string &content)
{
    uint32_t file, size = 0, done = 0;
    ZOVERR code = ZovOpen(name.c_str(), ZOV_READ, &file);
    if (code != ZOV_OK)
        return code;
    code = ZovGetFileSize(file, &size);
    if (code == ZOV_OK)
        code = guarded([&] {
            content.resize(size);
            const ZOVERR answer = ZovRead(file, content.data(), size, &done);
            content.resize(done);
            return answer;
        });
    ZovClose(file);
    return code;
}

ZOVERR write_whole_file(const std::string &name, const std::string &content)
{
    FileReplacement file(name);
    ZOVERR code = file.open();
    if (code == ZOV_OK)
        code = ZovWrite(file.handle(), content.data(), uint32_t(content.size()), nullptr);
    return code == ZOV_OK ? file.commit() : code;
}
