// Small types of the drawing side.
#pragma once

#include <cstdint>

#include "basalt/system/ElementId.h"
#include "pictor/nodes/GFilterTestData.h"

enum ProjectionMethodType : int32_t { ProjectionUnset = 0, ProjectionParallel = 1, ProjectionPerspective = 2 };
enum GRenderResults : int32_t { GRenderOk = 0, GRenderHidden = -10 };

// The layer in which a thing is drawn, together with the passes that are under way.
enum SiftLayer : uint32_t {
  SiftNone = 0,
  SiftModelDefault = 0x2,
  SiftDetailBackground = 0x4,
  SiftDetailForeground = 0x8,
  SiftRetouched = 0x10,
  SiftUnderlay = 0x20,
  SiftModelDefaultAux = 0x100,
  SiftPolygonPass = 0x20000,
  SiftLinePass = 0x510000,
  SiftPassMask = 0x530000
};
constexpr SiftLayer operator|(SiftLayer a, SiftLayer b) { return SiftLayer(uint32_t(a) | uint32_t(b)); }
constexpr SiftLayer operator&(SiftLayer a, SiftLayer b) { return SiftLayer(uint32_t(a) & uint32_t(b)); }
constexpr SiftLayer operator~(SiftLayer a) { return SiftLayer(~uint32_t(a)); }

struct ViewportRotation {
  enum Enum { None = 0, Left = 1, Half = 2, Right = 3 };
};

using ObjectType = int32_t;         // the field of a GRep
using VectorizationType = int32_t;  // only passed on

constexpr int CANVAS_ALGO_EXPORT = 17;  // what GContext::getCanvasAlgoType answers in an export
constexpr int PASS_KIND_HIDDEN_LINES = 401;

// In rows and columns of the page; rows count downwards.
struct CRect {
  int32_t left = 0, top = 0, right = 0, bottom = 0;
};

// The host's view. Views are compared by address.
class DBView {
 public:
  ElementId id;
};

// Of the host's window system: always null here.
class MFCView;
class ARasterImage;
class CDC;
