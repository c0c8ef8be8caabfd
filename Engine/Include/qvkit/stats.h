/* Small value classes that summarise measurements, and sorting by index.
 *
 * CMean, CMeanf   trimmed mean over any number of samples in constant memory
 * CLMS            running least-squares line, with an optional band of acceptance
 * CHist           histogram of small integers
 * QSort           sorts anything that can be addressed by index
 *
 * Objects belong to one thread at a time; none of them allocates.
 */
#ifndef STATS_H
#define STATS_H

#include "zovtypes.h"

#ifdef __cplusplus

/* Keeps the 32 smallest and the 32 largest samples; all others are folded into one sum. The trimmed mean is
 * exact as long as no more than 32 samples are cut at either end. */
template <class Sample>
class QV_EXPORT TrimmedMean {
public:
    TrimmedMean() { Init(); }
    TrimmedMean(const TrimmedMean &) = default;
    TrimmedMean &operator=(const TrimmedMean &) = default;
    virtual ~TrimmedMean() = default;

    void Init();
    void Add(Sample sample);

    /* Mean without `percent` of the samples, at least `minimum` of them, at each end; 0 without samples. */
    Sample Get(int percent, int minimum) const;
    Sample Get(int percentLow, int minimumLow, int percentHigh, int minimumHigh) const;

protected:
    struct Window { int first, end; };
    static constexpr int Half = 32, Kept = 2 * Half;

    Window window(int percent, int minimum) const;
    Window window(int percentLow, int minimumLow, int percentHigh, int minimumHigh) const;
    Sample mean(Window window) const;
    int kept() const { return count_ < Kept ? count_ : Kept; }

    int32_t count_;       /* samples added */
    Sample foldedSum_;
    int32_t foldedCount_;
    Sample samples_[Kept]; /* ascending */
};

extern template class TrimmedMean<int32_t>;
extern template class TrimmedMean<double>;

class QV_EXPORT CMean : public TrimmedMean<int32_t> {
public:
    /* The trimmed mean with the mean absolute deviation and the number of samples that count. */
    int GetDisp(int percent, int minimum, int &dispersion, int &count) const;
    int GetDisp(int percentLow, int minimumLow, int percentHigh, int minimumHigh, int &dispersion, int &count) const;

    /* Merges the samples of another mean. */
    CMean &operator+=(const CMean &other);

private:
    int deviation(Window window, int &dispersion, int &count) const;
};

class QV_EXPORT CMeanf : public TrimmedMean<double> {};

/* The line y = slope * x + intercept through the points added. */
class QV_EXPORT CLMS {
public:
    CLMS() { Init(); }
    CLMS(const CLMS &) = default;
    CLMS &operator=(const CLMS &) = default;
    virtual ~CLMS() = default;

    void Init();
    /* Takes only points within `tolerance` of the line y = slope * x + intercept. */
    void Init(double slope, double intercept, double tolerance);

    /* 1 taken, 0 outside the band. */
    int Add(int x, int y) { return Add(double(x), double(y)); }
    int Add(double x, double y);
    int Sub(int x, int y) { return Sub(double(x), double(y)); }
    int Sub(double x, double y);

    /* 1, or 0 with a line of zeros when the points do not determine one. */
    int Calc(double &slope, double &intercept) const;

private:
    int weigh(double x, double y, int sign);

    double xx_, x_, xy_, y_;
    double bandSlope_ = 0, bandIntercept_ = 0, bandTolerance_ = 0;
    int32_t count_;
    int32_t band_;
};

/* 128 bins; values beyond the ends count in the outer ones. */
class QV_EXPORT CHist {
public:
    CHist() { Init(); }
    CHist(const CHist &) = default;
    CHist &operator=(const CHist &) = default;
    virtual ~CHist() = default;

    void Init();
    void Add(int value) { Add(value, 1); }
    void Add(int value, int weight);

    /* The smallest or largest bin count and the first bin that holds it; -1 or 0 when nothing was added. */
    int GetMin(int &bin) const;
    int GetMax(int &bin) const;

private:
    static constexpr int Bins = 128;
    int32_t bins_[Bins];
    int32_t total_;
};

/* Sorts items 0 to count - 1 through callbacks: compare answers a negative value when a belongs before b.
 * Equal items may change places. */
extern "C" QV_EXPORT void QSort(unsigned count, int (*compare)(unsigned a, unsigned b, void *context),
                                void (*swap)(unsigned a, unsigned b, void *context), void *context);
QV_EXPORT void QSort(unsigned count, int (*compare)(unsigned a, unsigned b), void (*swap)(unsigned a, unsigned b));
QV_EXPORT void QSort(void *base, unsigned count, unsigned size, int (*compare)(const void *a, const void *b));

#endif
#endif
