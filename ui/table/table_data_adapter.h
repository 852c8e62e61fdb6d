#pragma once

#include "ui/table/table_data_source.h"

// Base of the sources that show the rows of one other source, source(), in a numbering of their own.
class table_data_adapter : public table_data_source, public table_data_source::subscriber
{
public:
    void begin_update() override { report_begin_update(); }
    void end_update() override { report_end_update(); }

protected:
    explicit table_data_adapter(table_data_source* shown) { shown->set_subscriber(this); }
};
