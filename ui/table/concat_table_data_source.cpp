#include "ui/table/concat_table_data_source.h"

#include "ui/control/control.h"

#include <algorithm>

// Passes on the reports of one source, in the numbers of the whole.
class concat_table_data_source::subscriber_proxy : public table_data_source::subscriber
{
public:
    explicit subscriber_proxy(concat_table_data_source& owner) : owner(owner) {}

    void begin_update() override { owner.report_begin_update(); }
    void end_update() override { owner.report_end_update(); }
    void rows_inserted(int first, int count, bool animate) override
    {
        owner.report_rows_inserted(owner.rows_before(this) + first, count, animate);
    }
    void rows_erased(int first, int count, bool animate) override
    {
        owner.report_rows_erased(owner.rows_before(this) + first, count, animate);
    }
    void rows_updated(int first, int count) override
    {
        owner.report_rows_updated(owner.rows_before(this) + first, count);
    }

private:
    concat_table_data_source& owner;
};

concat_table_data_source::concat_table_data_source() = default;
concat_table_data_source::~concat_table_data_source() = default;

void concat_table_data_source::insert_source(int index, table_data_source* source, bool animate)
{
    auto* proxy = proxies.insert(proxies.begin() + index, std::make_unique<subscriber_proxy>(*this))->get();
    source->set_subscriber(proxy);

    report_begin_update();
    proxy->rows_inserted(0, source->get_num_rows(), animate);
    report_end_update();
}

void concat_table_data_source::remove_source(table_data_source* source, bool animate)
{
    const int offset = calc_source_row_offset(source);
    if (offset < 0)
        return;

    report_begin_update();
    const auto proxy = std::ranges::find_if(proxies, [&](const auto& p) { return &p->source() == source; });
    source->set_subscriber(nullptr);
    proxies.erase(proxy);
    report_rows_erased(offset, source->get_num_rows(), animate);
    report_end_update();
}

void concat_table_data_source::lookup_source(int row, table_data_source** source, int* local)
{
    if (int index; lookup_source_index(row, &index, local))
        *source = &proxies[index]->source();
}

bool concat_table_data_source::lookup_source_index(int row, int* index, int* local)
{
    for (int i = 0; i < num_sources(); ++i)
    {
        const int rows = proxies[i]->source().get_num_rows();
        if (row < rows)
        {
            *index = i;
            *local = row;
            return true;
        }
        row -= rows;
    }
    return false;
}

int concat_table_data_source::calc_source_row_offset(const table_data_source* source)
{
    for (const auto& proxy : proxies)
        if (&proxy->source() == source)
            return rows_before(proxy.get());
    return -1;
}

int concat_table_data_source::rows_before(const subscriber_proxy* proxy) const
{
    int rows = 0;
    for (auto p = proxies.begin(); p != proxies.end() && p->get() != proxy; ++p)
        rows += (*p)->source().get_num_rows();
    return rows;
}

int concat_table_data_source::get_num_rows()
{
    return rows_before(nullptr);
}

template <class Result>
Result concat_table_data_source::ask(int row, Result (table_data_source::*query)(int), Result outside)
{
    int index, local;
    return row >= 0 && lookup_source_index(row, &index, &local) ? (proxies[index]->source().*query)(local) : outside;
}

SP<control> concat_table_data_source::create_control(int row)
{
    return ask(row, &table_data_source::create_control);
}

int concat_table_data_source::get_row_indentation_level(int row)
{
    return ask(row, &table_data_source::get_row_indentation_level);
}

int concat_table_data_source::get_row_num_children(int row)
{
    return ask(row, &table_data_source::get_row_num_children);
}

int concat_table_data_source::get_row_parent(int row)
{
    int index, local;
    if (row < 0 || !lookup_source_index(row, &index, &local))
        return -1;
    const int parent = proxies[index]->source().get_row_parent(local);
    return parent < 0 ? parent : parent + row - local;
}

bool concat_table_data_source::is_expandable(int row)
{
    return ask(row, &table_data_source::is_expandable);
}

bool concat_table_data_source::can_move_row(int row)
{
    return ask(row, &table_data_source::can_move_row);
}

bool concat_table_data_source::move_row(int from, int to, int parent)
{
    int index, to_index, local_from, local_to;
    if (from < 0 || to < 0 || !lookup_source_index(from, &index, &local_from) ||
        !lookup_source_index(to, &to_index, &local_to) || to_index != index)
        return false;

    int parent_index = index, local_parent = -1;
    if (parent >= 0)
        lookup_source_index(parent, &parent_index, &local_parent);
    return parent_index == index && proxies[index]->source().move_row(local_from, local_to, local_parent);
}
