// How faces and edges of a result get the attributes of those they come from.
#pragma once

#include "basalt/Codes.h"
#include "pictor/nodes/NodeTypes.h"

// Never deleted through this class.
class GNodeAttributeSetter {
 public:
  virtual Err setFaceAttributes(GFace* target, GFace const* source) const = 0;
  virtual Err setEdgeAttributes(GEdge* target, GEdge const* source) const = 0;

 protected:
  ~GNodeAttributeSetter() = default;
};

// Copies the style and all flags but the active bit; of faces also cut type, render style, the edges' visible type and
// the filling.
class GNodeAttributeCopier : public GNodeAttributeSetter {
 public:
  Err setFaceAttributes(GFace* target, GFace const* source) const override;
  Err setEdgeAttributes(GEdge* target, GEdge const* source) const override;
};
