/*
 * Checks the class records that describe types at run time: naming an object's class, walking to
 * its bases, casting down and making an object. The small hierarchy differs in which macro, if
 * any, a class uses and whether its constructor succeeds.
 */
#include "Framework/Core/Exception.h"

#include <gtest/gtest.h>

namespace vx {

namespace {

class Shape : public CObject
{
    VX_CLASS(Shape, CObject)
};

class Circle : public Shape
{
    VX_CREATABLE_CLASS(Circle, Shape)
};

// Has no record of its own and so answers with Circle's.
class PlainCircle : public Circle
{};

class Unmakeable : public Shape
{
    VX_CREATABLE_CLASS(Unmakeable, Shape)
public:
    Unmakeable() { ThrowFileException(2, "missing"); }
};

} // namespace

TEST(Object, KnowsItsClassAndBases)
{
    Circle circle;
    const Shape& shape = circle;
    EXPECT_STREQ(shape.GetClassRecord()->name, "Circle");
    EXPECT_TRUE(shape.IsOfClass(Circle::ClassRecord()));
    EXPECT_TRUE(shape.IsOfClass(Shape::ClassRecord()));
    EXPECT_TRUE(shape.IsOfClass(CObject::ClassRecord()));
    EXPECT_FALSE(shape.IsOfClass(Unmakeable::ClassRecord()));
    EXPECT_FALSE(shape.IsOfClass(nullptr));
    EXPECT_FALSE(Shape().IsOfClass(Circle::ClassRecord()));
    EXPECT_TRUE(PlainCircle().IsOfClass(Circle::ClassRecord()));

    EXPECT_EQ(DynamicDowncast<Circle>(&shape), &circle);
    EXPECT_EQ(DynamicDowncast<Unmakeable>(&shape), nullptr);
    EXPECT_EQ(DynamicDowncast<Circle>(static_cast<CObject*>(nullptr)), nullptr);
}

TEST(Object, IsMadeFromItsRecord)
{
    std::unique_ptr<CObject> object(Circle::ClassRecord()->Create());
    EXPECT_NE(DynamicDowncast<Circle>(object.get()), nullptr);
    // Null comes back both for a class without the creatable macro and for one whose constructor
    // throws.
    EXPECT_EQ(Shape::ClassRecord()->Create(), nullptr);
    EXPECT_EQ(Unmakeable::ClassRecord()->Create(), nullptr);
}

} // namespace vx
