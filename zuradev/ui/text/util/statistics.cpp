#include "zuradev/ui/text/util/statistics.h"

#include "base/log.h"

#include <cmath>
#include <utility>

namespace
{

constexpr size_t nameWidth = 32;

std::ostream& writeName(std::ostream& out, std::string name)
{
    name.resize(std::max(name.size(), nameWidth), ' ');
    return out << '\t' << name << ": ";
}

template <class T>
std::ostream& writeGroup(std::ostream& out, const SampleGroup<T>& group)
{
    out << group.title << ": \n";
    for (const T* statistic = group.head; statistic; statistic = statistic->next)
        out << *statistic;
    return out;
}

} // namespace

SummaryData::SummaryData(SummaryData** head, const char* name)
    : name(name), next(head ? std::exchange(*head, this) : nullptr)
{}

double SummaryData::standardDeviation() const
{
    return std::sqrt(m2 / (count - 1));
}

CountData::CountData(CountData** head, const char* name) : name(name), next(head ? std::exchange(*head, this) : nullptr)
{}

std::ostream& operator<<(std::ostream& out, const SummaryData& summary)
{
    writeName(out, summary.name);
    if (summary.count > 1)
        out << "mean " << summary.mean << ", stddev " << summary.standardDeviation() << ", ";
    if (summary.count > 0)
        out << "min " << summary.min << ", max " << summary.max << ", sum " << summary.sum << ", ";
    return out << "n " << summary.count << '\n';
}

std::ostream& operator<<(std::ostream& out, const CountData& counter)
{
    return writeName(out, counter.name) << "count " << counter.count << '\n';
}

std::ostream& operator<<(std::ostream& out, const SampleGroup<SummaryData>& group)
{
    return writeGroup(out, group);
}

std::ostream& operator<<(std::ostream& out, const SampleGroup<CountData>& group)
{
    return writeGroup(out, group);
}

void stats::dumpStats()
{
    log_helper() << "";
    for (const auto& group :
         { profileSummaries, profileSynchronisedSummaries, generalSummaries, generalSynchronisedSummaries })
        if (group.head)
            log_helper() << group;
    if (generalCounts.head)
        log_helper() << generalCounts;
}
