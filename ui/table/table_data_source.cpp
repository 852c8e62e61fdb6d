#include "ui/table/table_data_source.h"

#include "ui/control/control.h"
#include "ui/widgets/drag_data.h"

namespace
{

class no_rows : public table_data_source
{
public:
    int get_num_rows() override { return 0; }
    SP<control> create_control(int) override { return nullptr; }
    bool can_move_row(int) override { return false; }
};

} // namespace

table_data_source::~table_data_source()
{
    if (!subscriber_)
        return;
    subscriber_->source_ = nullptr;
    subscriber_->begin_update();
    subscriber_->rows_erased(0, reported_rows, false);
    for (int i = 0; i <= open_batches; ++i)
        subscriber_->end_update();
}

void table_data_source::set_subscriber(subscriber* s)
{
    if (s == subscriber_)
        return;
    while (open_batches > 0)
        report_end_update();
    if (subscriber_)
        subscriber_->source_ = nullptr;
    subscriber_ = nullptr;
    if (!s)
        return;

    s->leave_source();
    s->source_ = this;
    subscriber_ = s;
    reported_rows = get_num_rows();
}

std::unique_ptr<drag_data> table_data_source::drag_copy_row(int)
{
    return nullptr;
}

SP<control> table_data_source::preview_drag(drag_data*)
{
    return nullptr;
}

void table_data_source::report_begin_update()
{
    if (!subscriber_)
        return;
    ++open_batches;
    subscriber_->begin_update();
}

// A subscriber that came in the middle of a batch has not heard it begin.
void table_data_source::report_end_update()
{
    if (open_batches == 0)
        return;
    --open_batches;
    subscriber_->end_update();
}

void table_data_source::report_rows_inserted(int first, int count, bool animate)
{
    if (!subscriber_)
        return;
    reported_rows += count;
    subscriber_->rows_inserted(first, count, animate);
}

void table_data_source::report_rows_erased(int first, int count, bool animate)
{
    if (!subscriber_)
        return;
    reported_rows -= count;
    subscriber_->rows_erased(first, count, animate);
}

void table_data_source::report_rows_updated(int first, int count)
{
    if (subscriber_)
        subscriber_->rows_updated(first, count);
}

table_data_source::subscriber::~subscriber()
{
    if (!source_)
        return;
    source_->subscriber_ = nullptr;
    source_->open_batches = 0;
}

table_data_source& table_data_source::subscriber::source() const
{
    static table_data_source& none = *new no_rows;
    return source_ ? *source_ : none;
}

void table_data_source::subscriber::leave_source()
{
    if (source_)
        source_->set_subscriber(nullptr);
}
