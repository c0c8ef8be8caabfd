// Photographs of flat pages through known cameras.
#pragma once

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

// A pinhole above the middle of the page, one and a half page heights away; the middle keeps its size.
struct Camera {
    cv::Matx33d map = cv::Matx33d::eye(); // from the flat page to the photograph
    cv::Size size;

    explicit Camera(cv::Size page) : size(page) {}

    // How much shorter the upper edge is than the lower one, the left one than the right one, and the turn in degrees.
    Camera(cv::Size page, double upper, double left, double turn) : size(page)
    {
        const double distance = 1.5 * page.height;
        auto tilt = [&](double shorter, int length) { // its sine
            return 2 * distance / length * shorter / (2 - std::abs(shorter));
        };
        const cv::Matx33d r = rotation(2, std::sin(turn * CV_PI / 180)) * rotation(0, -tilt(upper, page.height)) *
                              rotation(1, tilt(left, page.width));
        const cv::Matx33d lens(distance, 0, 0, 0, distance, 0, 0, 0, 1);
        const cv::Matx33d plane(r(0, 0), r(0, 1), 0, r(1, 0), r(1, 1), 0, r(2, 0), r(2, 1), distance);
        map = lens * plane * cv::Matx33d(1, 0, -page.width / 2.0, 0, 1, -page.height / 2.0, 0, 0, 1);
        const double w = page.width, h = page.height;
        double x0 = 1e9, y0 = 1e9, x1 = -1e9, y1 = -1e9;
        for (const cv::Point2d &corner : {cv::Point2d(0, 0), cv::Point2d(w, 0), cv::Point2d(0, h), cv::Point2d(w, h)}) {
            const cv::Point2d p = see(corner);
            x0 = std::min(x0, p.x), y0 = std::min(y0, p.y), x1 = std::max(x1, p.x), y1 = std::max(y1, p.y);
        }
        map = cv::Matx33d(1, 0, -x0, 0, 1, -y0, 0, 0, 1) * map;
        size = {int(x1 - x0), int(y1 - y0)};
    }

    cv::Point2d see(const cv::Point2d &p) const
    {
        const cv::Vec3d q = map * cv::Vec3d(p.x, p.y, 1);
        return {q[0] / q[2], q[1] / q[2]};
    }

private:
    static cv::Matx33d rotation(int axis, double sine)
    {
        const double cosine = std::sqrt(1 - sine * sine);
        cv::Matx33d r = cv::Matx33d::eye();
        const int a = (axis + 1) % 3, b = (axis + 2) % 3;
        r(a, a) = r(b, b) = cosine;
        r(a, b) = -sine, r(b, a) = sine;
        return r;
    }
};
