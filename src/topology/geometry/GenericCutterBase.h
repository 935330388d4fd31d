// The base of the host's cutters.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "basalt/system/ElementId.h"

class GRep;

// Tells whether a representation lies inside or outside a cutting volume. Of a box, the lowest and the highest corner are
// given.
class GenericCutterBase : public AObject {
  A_RUNTIME(GenericCutterBase, AObject)

  GenericCutterBase(GenericCutterBase const&) = default;
  GenericCutterBase& operator=(GenericCutterBase const&) = default;

  // The order of the virtual operations is fixed. The unnamed ones are the host's own; the module calls none of them.
  ~GenericCutterBase() override = default;
  void dump(ADumpContext& context) const override = 0;
  virtual void updateCutterForDeletion(ElementId const&) {}
  virtual void remapElementIds(crs::Map<ElementId, ElementId> const&) {}
  virtual void hostOperation0() = 0;
  virtual void hostOperation1() = 0;
  virtual void hostOperation2() = 0;
  virtual void hostOperation3() = 0;
  virtual void hostOperation4() = 0;
  virtual int classifyBox(double const (*box)[3]) const = 0;  // 1: inside, -1: outside, else neither
  // False for null and for a representation without a box.
  virtual bool outsideCutter(GRep const* grep) const;
  virtual bool outsideCutter(double const (*box)[3]) const { return classifyBox(box) == -1; }
  virtual bool insideCutter(GRep const* grep) const;
  virtual bool insideCutter(double const (*box)[3]) const { return classifyBox(box) == 1; }
  virtual void hostOperation5() = 0;
  virtual void hostOperation6() = 0;
  virtual void hostOperation7() = 0;

  // Whether the cutter works inside a representation that stands in another one.
  bool inANestedGRep() const { return m_inANestedGRep; }
  void setInANestedGRep(bool nested) const { m_inANestedGRep = nested; }

 protected:
  GenericCutterBase() = default;

 private:
  mutable bool m_inANestedGRep = false;
};
