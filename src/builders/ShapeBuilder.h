// The common base of the builders that the public interface offers.
#pragma once

#include "basalt/Objects.h"

class ShapeBuilder : public AObject, public ReferenceableClass {
  A_RUNTIME(ShapeBuilder, AObject)

 protected:
  ShapeBuilder() { constructor_(); }

 private:
  void constructor_() {}
};
