#pragma once

#include "ui/control/control.h"

// Where a child stands in a cell that is larger than it can be. Without a flag for an axis it is centred there.
enum grid_alignment : unsigned
{
    align_top = 1,
    align_bottom = 2,
    align_left = 4,
    align_right = 8,
};

// Children in the cells of a grid. Each row and column is as large as its children must be, and what room is left is
// shared out by weight.
class grid_container : public control
{
public:
    grid_container(int rows, int columns) : row_weights(rows), column_weights(columns) {}

    void add_managed_child(SP<control> child, int row, int column, unsigned flags = 0);
    void remove_managed_child(control* child);
    // The first that was put there, or null.
    control* get_managed_child(int row, int column) const;

    control_size calculate_size() override;
    void on_layout() override;
    void on_child_size_dirty(control* child) override;
    void on_children_changed() override;

    // For the creator to set. A row or column of weight 0 keeps its smallest size.
    std::vector<float> row_weights;
    std::vector<float> column_weights;
    // While the columns with a weight have less width than this, those without one are left out, from the last on.
    double least_weighted_width = 0;
    double spacing = 4;
    double vertical_margin = 4;
    double horizontal_margin = 4;

private:
    class axis;

    struct managed_child
    {
        control* child;
        int row;
        int column;
        unsigned flags;
    };

    // Fills in what the rows and columns need, and answers the sizes of the managed children.
    std::vector<control_size> calculate_dimensions(axis* rows, axis* columns) const;

    std::vector<managed_child> managed_children;
};
