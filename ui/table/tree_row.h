#pragma once

#include "ui/table/table_row.h"
#include "ui/widgets/button_control.h"

// The triangle that opens and closes the tree row which it stands in; with Alt, all below that row too.
class disclosure_button_control final : public button_control
{
public:
    disclosure_button_control();

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    void set_expanded(bool expanded) { set_state(this, state_expanded, expanded, true); }

private:
    void on_click(unsigned modifiers);
};

// A row of a tree: its content is indented by its level, and the button stands in front of it.
class tree_row final : public table_row
{
public:
    tree_row(SP<control> content, int level);

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    void set_expansion(bool expandable, bool expanded);

    control_size calculate_size() override;
    point get_alignment_point() override;
    void on_layout() override;

private:
    void show_disclosure_button(bool show);
    bool is_indented() const;
    double indentation() const;

    const int level;
    SP<disclosure_button_control> button; // made when it is first needed; most rows are files
};
