// For profiling the engine: named statistics that can be dumped to the log.
#pragma once

#include <cfloat>
#include <cstdint>
#include <iosfwd>

// A running statistic of samples. Given a head, it goes to the front of that list and stays there: make it static.
struct SummaryData
{
    SummaryData(SummaryData** head, const char* name);

    double standardDeviation() const;

    double min = FLT_MAX;
    double max = -FLT_MAX;
    double sum = 0;
    double count = 0;
    double mean = 0;
    double m2 = 0; // the sum of the squared deviations from the mean
    const char* name;
    SummaryData* next;
};

// A counter, listed in the same way.
struct CountData
{
    CountData(CountData** head, const char* name);

    uint32_t count = 0;
    const char* name;
    CountData* next;
};

template <class T>
struct SampleGroup
{
    const char* title;
    T* head = nullptr;
};

// One line for each statistic, and for a group its title before them.
std::ostream& operator<<(std::ostream& out, const SummaryData& summary);
std::ostream& operator<<(std::ostream& out, const CountData& counter);
std::ostream& operator<<(std::ostream& out, const SampleGroup<SummaryData>& group);
std::ostream& operator<<(std::ostream& out, const SampleGroup<CountData>& group);

namespace stats
{

// The synchronised groups are for summaries that several threads feed under a lock.
inline SampleGroup<SummaryData> profileSummaries{ "Profile SummaryData" };
inline SampleGroup<SummaryData> profileSynchronisedSummaries{ "Profile SynchronisedSummaryData" };
inline SampleGroup<SummaryData> generalSummaries{ "General SummaryData" };
inline SampleGroup<SummaryData> generalSynchronisedSummaries{ "General SynchronisedSummaryData" };
inline SampleGroup<CountData> generalCounts{ "General CountData" };

// Logs every group that is not empty.
void dumpStats();

} // namespace stats
