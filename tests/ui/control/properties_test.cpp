#include "ui/control/properties.h"

#include "tests/support/value_literal.h"
#include "ui/control/control.h"

#include <gtest/gtest.h>

namespace
{

struct bulb : property_owner
{
    static const meta_class* class_get_class()
    {
        static const meta_class meta("bulb", create_meta_class(), nullptr);
        return &meta;
    }
    static property_map create_meta_class()
    {
        property_map map = create_property_map();
        add_property<bulb>(&map, "watts", &bulb::watts, [](bulb& b, float watts) { b.watts = watts; });
        return map;
    }

    float watts = 0.1f;
};

// So that the control is not at the start of the object.
struct furniture
{
    virtual ~furniture() = default;
    int legs = 3;
};

struct lamp : furniture, control
{
    static property_map create_meta_class()
    {
        property_map map = create_property_map();
        add_property<lamp>(&map, "reach", &lamp::reach, &lamp::set_reach);
        create_sub_properties<lamp>(&map, "bulb", &lamp::fitted, &lamp::change_bulb);
        return map;
    }

    void set_reach(point p) { reach = p; }
    bulb& change_bulb() { return bulb_changes++, fitted; }

    point reach;
    bulb fitted;
    int bulb_changes = 0;
};

struct Properties : testing::Test
{
    const meta_class meta{ "lamp", lamp::create_meta_class(), control::class_get_class() };
    const SP<lamp> object = make_sp<lamp>();
};

} // namespace

TEST_F(Properties, AreSetByNameWhenTheValueFits)
{
    EXPECT_TRUE(meta.set_property(object.get(), "reach", parsed("[1, 2]")));
    EXPECT_FALSE(meta.set_property(object.get(), "reach", "far"));
    EXPECT_FALSE(meta.set_property(object.get(), "height", 1));
    EXPECT_EQ(object->reach, (point{ 1, 2 }));
    EXPECT_EQ(meta.get_property(object.get(), "reach"), parsed("[1.0, 2.0]"));
    EXPECT_TRUE(meta.get_property(object.get(), "height").is_null());
}

TEST_F(Properties, APartIsTouchedOnlyForARealChange)
{
    // None of these numbers equals the float that it becomes, as a value.
    for (const value& watts : { value(0.1), value(60), value(60), value(60.0) })
        EXPECT_TRUE(meta.set_property(object.get(), "bulb.watts", watts));
    EXPECT_EQ(object->bulb_changes, 1);
    EXPECT_EQ(meta.get_property(object.get(), "bulb.watts"), value(60.0));
}

TEST_F(Properties, AClassHasItsOwnBeforeThoseOfItsBase)
{
    property_map own = create_property_map();
    add_property<lamp>(&own, "reach", &lamp::legs, [](lamp& l, int legs) { l.legs = legs; });
    const meta_class derived("floor_lamp", std::move(own), &meta);
    EXPECT_EQ(derived.get_property(object.get(), "reach"), value(3));
    EXPECT_EQ(derived.find_property("bulb.watts"), meta.find_property("bulb.watts"));
}
