/*
 * Checks what the class macros provide: runtime classes with names, bases and factories, and field
 * tables whose entries follow from the types of the members. It also covers the fill pattern of
 * fresh objects and the event by which observers have the layout of a class verified. Value, Shape
 * and Square serve as the plain, the abstract and the derived class.
 */
#include "basalt/Objects.h"

#include <gtest/gtest.h>

#include <thread>

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/VerifyFieldProperties.h"

namespace {
struct Value {
  A_RUNTIME_PLAIN(Value)
  int m_number = 7;
  // Has no initialiser and isn't in the table, so it shows what the memory held before
  // construction.
  char m_untouched[8];
};

class Shape : public AObject {
  A_RUNTIME(Shape, AObject)
  virtual int corners() const = 0;

 private:
  double m_size = 1;
  Value m_value;
  friend struct Layout;
};

class Square : public Shape {
  A_RUNTIME(Square, Shape)
  int corners() const override { return 4; }
  enum Kind : uint8_t { PLAIN };

  Square* m_neighbours[2] = {nullptr, nullptr};
  Owner<Shape> m_inner;
  Arr<double[2]> m_points;
  Arr<Arr<int>> m_rows;
  double m_matrix[2][3] = {};
  Kind m_kind = PLAIN;
  crs::Map<int, Value> m_values;
  // Plain in type but declared as owned in the table, in contrast to m_neighbours.
  Shape* m_next = nullptr;

 private:
  Square() = default;
};
}

A_CLASS(Value, ADDTable{4, 1, {A_FIELD(Value, m_number)}})
A_CLASS(Shape, ADDTable{8, 0, {A_FIELD(Shape, m_size), A_FIELD(Shape, m_value)}})
A_CLASS(Square, ADDTable{8,
                         3,
                         {A_FIELD(Square, m_neighbours), A_FIELD(Square, m_inner), A_FIELD(Square, m_points),
                          A_FIELD(Square, m_rows), A_FIELD(Square, m_matrix), A_FIELD(Square, m_kind),
                          A_FIELD(Square, m_values), A_FIELD_OWNED(Square, m_next)}})

TEST(Objects, runtimeClasses) {
  ARuntimeClass const* square = nullptr;
  // Two threads ask for classes at once, and both must get the same object for Square. The join
  // has to come before square is read, since the other thread writes it.
  std::thread other([&] { square = Square::s_GetARunTimeClass(); });
  EXPECT_EQ(Shape::s_GetARunTimeClass(), Square::getBaseClass());
  other.join();
  EXPECT_EQ(square, Square::s_GetARunTimeClass());
  EXPECT_EQ(square, ARuntimeClass::find("Square"));
  EXPECT_EQ(nullptr, ARuntimeClass::find("Circle"));

  Owner<AObject> object(static_cast<AObject*>(square->createObject()));  // the constructor is private
  ASSERT_TRUE(object);
  EXPECT_EQ(square, object->getRuntimeClass());
  EXPECT_TRUE(object->isKindOf(Shape::s_GetARunTimeClass()) && object->isKindOf(AObject::s_GetARunTimeClass()));
  EXPECT_FALSE(object->isKindOf(Value::s_GetARunTimeClass()) || object->isKindOf(nullptr));

  EXPECT_EQ(nullptr, Shape::createObject());
  EXPECT_EQ(nullptr, Square::hasPersistentName(object.get()));
  Square::destroyObject(nullptr);
}

TEST(Objects, freshObjectsCarryTheFillPattern) {
  Value* made = static_cast<Value*>(Value::createObject());
  // The factory and this explicit request must both fill the memory; the initialiser of m_number
  // then writes over its part.
  Value* asked = new (WithFill{}) Value;
  for (Value* value : {made, asked}) {
    EXPECT_EQ(7, value->m_number);
    // The cast matters where char is signed: the element is then -51, not 205.
    for (char c : value->m_untouched) EXPECT_EQ(char(0xCD), c);
  }
  Value::destroyObject(made);
  delete asked;
}

TEST(Objects, fieldTableFollowsTheMembers) {
  // The count covers all fixed dimensions, 2 * 3 = 6 for m_matrix; for m_points it's the 2 numbers
  // in one element of the array. Numbers have no data class.
  struct Expected {
    char const* name;
    FieldType type;
    int count;
    char const* dataClass;
  } const expected[] = {
      {"m_neighbours", {ADT_OBJECT, APT_PLAIN, ACT_FIXED}, 2, "Square"},
      {"m_inner", {ADT_OBJECT, APT_OWNED, ACT_SINGLE}, 1, "Shape"},
      {"m_points", {ADT_DOUBLE, APT_VALUE, ACT_ARRAY}, 2, nullptr},
      {"m_rows", {ADT_NESTED, APT_VALUE, ACT_ARRAY}, 1, "[5 4 0 1]"},
      {"m_matrix", {ADT_DOUBLE, APT_VALUE, ACT_FIXED}, 6, nullptr},
      {"m_kind", {ADT_INT8, APT_VALUE, ACT_SINGLE}, 1, nullptr},
      {"m_values", {ADT_OBJECT, APT_VALUE, ACT_MAP}, 1, "Value"},
      {"m_next", {ADT_OBJECT, APT_OWNED, ACT_SINGLE}, 1, "Shape"},
  };
  auto const& fields = Square::_DDTable;
  // Must stop the test on a mismatch, as the loop indexes both tables with one counter.
  ASSERT_EQ(std::size(expected), fields.size());
  for (size_t i = 0; i < fields.size(); ++i) {
    SCOPED_TRACE(expected[i].name);
    EXPECT_STREQ(expected[i].name, fields[i].m_name);
    EXPECT_EQ(expected[i].type, fields[i].m_type);
    EXPECT_EQ(expected[i].count, fields[i].m_count);
    ARuntimeClass const* cls = fields[i].m_dataClass();
    EXPECT_STREQ(expected[i].dataClass, cls ? cls->getName() : nullptr);
  }
}

TEST(Objects, layoutsAreVerifiedWhileTheirObserverLives) {
  // Stays registered for as long as it lives, so raising the event calls verifyFields.
  struct Verifier : VerifyFieldProperties::SelfRegisteringEventObserver {
    AString getClassName() const override { return "Value"; }
    void verifyFields(VerifyFieldProperties& event) override {
      m_isSound = event.verify({.cls = Value::s_GetARunTimeClass(), .size = m_size});
    }
    size_t m_size = sizeof(Value);
    bool m_isSound = false;
  };
  // Returns how many layouts of Value one event gathers. A layout counts even when it fails, hence
  // 1 for the wrong size too.
  auto raise = [] {
    VerifyFieldProperties event;
    VerifyFieldProperties::getDispatcherStatic().raise(event);
    return std::count_if(event.getLayouts().begin(), event.getLayouts().end(),
                         [](auto const& layout) { return layout.cls == Value::s_GetARunTimeClass(); });
  };
  {
    Verifier verifier;
    EXPECT_EQ(1, raise());
    EXPECT_TRUE(verifier.m_isSound);
    verifier.m_size = 1;
    DbgReportCapture const reports;
    EXPECT_EQ(1, raise());
    EXPECT_FALSE(verifier.m_isSound);
    EXPECT_EQ(1, reports.count("Layout of Value"));
  }
  EXPECT_EQ(0, raise());
}
