#include "ui/widgets/grid_container.h"

#include "ui/control/size_change.h"

#include <numeric>

namespace
{

struct extent
{
    double start, end;
};

// Where a child stands on one axis of its cell. `slack_before` is the share of the spare room that comes before it.
extent place_in_cell(extent cell, double min, double max, double slack_before)
{
    const double room = cell.end - cell.start;
    const double length = std::max(min, std::min(max, room));
    const double start = cell.start + std::max(room - length, 0.0) * slack_before;
    return { std::floor(start), std::floor(start + length) };
}

double slack_before(unsigned flags, grid_alignment at_start, grid_alignment at_end)
{
    return flags & at_start ? 0 : flags & at_end ? 1 : 0.5;
}

} // namespace

// The rows, or the columns.
class grid_container::axis
{
public:
    axis(const std::vector<float>& weights, double spacing, double margin) : spacing(spacing), margin(margin)
    {
        for (float weight : weights)
        {
            dimensions.push_back({ std::max(weight, 0.f) });
            total_weight += dimensions.back().weight;
        }
    }

    void make_room(int index, double min, double preferred)
    {
        if (index < 0 || index >= count())
            return;
        dimensions[index].size = std::max(dimensions[index].size, min);
        dimensions[index].preferred = std::max(dimensions[index].preferred, preferred);
    }

    double length() const { return 2 * margin + sum_before(count()) + std::max(count() - 1, 0) * spacing; }

    // The least at which sharing out gives everything that has a weight its preferred size.
    double preferred_length() const
    {
        double extra = 0;
        for (const dimension& d : dimensions)
            if (d.weight > 0)
                extra = std::max(extra, std::ceil((d.preferred - d.size) / (d.weight / total_weight)));
        return length() + extra;
    }

    // Takes dimensions without a weight out, from the last on, until the others can have that much.
    void leave_room_for_weighted(double least, double available)
    {
        double others = length() - weighted_size();
        for (auto d = dimensions.rbegin(); d != dimensions.rend() && available - others < least; ++d)
            if (d->weight == 0)
            {
                others -= d->size + spacing;
                d->size = -spacing; // so that the gap beside it goes too
                d->left_out = true;
            }
    }

    bool is_left_out(int index) const { return index >= 0 && index < count() && dimensions[index].left_out; }

    // In whole points. What the rounding leaves over goes out in further passes.
    void grow_to(double wanted)
    {
        for (double remaining = wanted - length(); remaining > 0 && std::isfinite(remaining) && total_weight > 0;)
        {
            const double to_share = remaining;
            for (dimension& d : dimensions)
                if (d.weight > 0)
                {
                    const double share = std::floor(d.weight / total_weight * to_share);
                    const double added = std::min(std::max(share, 1.0), remaining);
                    d.size += added;
                    remaining -= added;
                }
        }
    }

    // One that the grid does not have lies, empty, at its far edge.
    extent cell(int index) const
    {
        if (index < 0 || index >= count())
            return { length() - margin, length() - margin };
        const double start = margin + sum_before(index) + index * spacing;
        return { start, start + dimensions[index].size };
    }

private:
    struct dimension
    {
        double weight;
        double size = 0; // the least that its children need, until the axis grows
        double preferred = 0;
        bool left_out = false;
    };

    int count() const { return int(dimensions.size()); }

    double sum_before(int index) const
    {
        return std::accumulate(dimensions.begin(), dimensions.begin() + index, 0.0,
                               [](double sum, const dimension& d) { return sum + d.size; });
    }

    double weighted_size() const
    {
        return std::accumulate(dimensions.begin(), dimensions.end(), 0.0,
                               [](double sum, const dimension& d) { return d.weight > 0 ? sum + d.size : sum; });
    }

    std::vector<dimension> dimensions;
    double total_weight = 0;
    const double spacing;
    const double margin;
};

void grid_container::add_managed_child(SP<control> child, int row, int column, unsigned flags)
{
    control* const added = child.get();
    add_child(std::move(child));
    managed_children.push_back({ added, row, column, flags });
    mark_layout_dirty();
}

void grid_container::remove_managed_child(control* child)
{
    std::erase_if(managed_children, [child](const managed_child& m) { return m.child == child; });
    remove_child(child);
    mark_layout_dirty();
}

control* grid_container::get_managed_child(int row, int column) const
{
    for (const managed_child& m : managed_children)
        if (m.row == row && m.column == column)
            return m.child;
    return nullptr;
}

control_size grid_container::calculate_size()
{
    axis rows(row_weights, spacing, vertical_margin), columns(column_weights, spacing, horizontal_margin);
    calculate_dimensions(&rows, &columns);
    return { .min = { columns.length(), rows.length() },
             .preferred = { columns.preferred_length(), rows.preferred_length() } };
}

void grid_container::on_layout()
{
    axis rows(row_weights, spacing, vertical_margin), columns(column_weights, spacing, horizontal_margin);
    const std::vector<control_size> sizes = calculate_dimensions(&rows, &columns);
    rows.grow_to(bounds().height());
    if (least_weighted_width > 0)
        columns.leave_room_for_weighted(least_weighted_width, bounds().width());
    columns.grow_to(bounds().width());
    for (size_t i = 0; i < sizes.size(); i++)
    {
        const managed_child& m = managed_children[i];
        if (columns.is_left_out(m.column))
        {
            m.child->set_bounds({});
            continue;
        }
        const extent x = place_in_cell(columns.cell(m.column), sizes[i].min.x, sizes[i].max.x,
                                       slack_before(m.flags, align_left, align_right));
        const extent y = place_in_cell(rows.cell(m.row), sizes[i].min.y, sizes[i].max.y,
                                       slack_before(m.flags, align_top, align_bottom));
        m.child->set_bounds({ x.start, y.start, x.end, y.end });
    }
}

void grid_container::on_child_size_dirty(control*)
{
    request_layout_and_report(this);
}

// A child that was removed like any other control may be gone.
void grid_container::on_children_changed()
{
    std::erase_if(managed_children, [this](const managed_child& m) {
        return std::find(children().begin(), children().end(), m.child) == children().end();
    });
}

std::vector<control_size> grid_container::calculate_dimensions(axis* rows, axis* columns) const
{
    std::vector<control_size> sizes;
    for (const managed_child& m : managed_children)
    {
        const control_size& size = sizes.emplace_back(m.child->calculate_size());
        rows->make_room(m.row, size.min.y, size.preferred.y);
        columns->make_room(m.column, size.min.x, size.preferred.x);
    }
    return sizes;
}
