// Several engines read a page one after the other, and each looks at the zones to find its own. What a zone is shown as
// for one engine is taken back when this goes.
#pragma once

#include <vector>

#include "img.h"

class ZoneRoles {
public:
    explicit ZoneRoles(CImage &image) : image_(image)
    {
        for (int32_t i = 0; i < image.ZoneCount(); ++i)
            before_.push_back({image.Zone(i).type, image.Zone(i).fm, image.Zone(i).rm});
    }
    ~ZoneRoles() { restore(); }
    ZoneRoles(const ZoneRoles &) = delete;
    ZoneRoles &operator=(const ZoneRoles &) = delete;

    void restore()
    {
        for (int32_t i = 0; i < image_.ZoneCount() && size_t(i) < before_.size(); ++i) {
            CZone &zone = image_.Zone(i);
            zone.type = before_[size_t(i)].type;
            zone.fm = before_[size_t(i)].fm;
            zone.rm = before_[size_t(i)].rm;
        }
    }

private:
    struct Role {
        char type;
        int32_t fm, rm;
    };
    CImage &image_;
    std::vector<Role> before_;
};
