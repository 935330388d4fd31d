// Kinds of nodes and their visibility.
#pragma once

#include <cstdint>

class GNode;
class GVisitor;
class GFace;
class GEdge;
class GEdgeLoop;
class GBRep;
class GRep;
class GCurve;
class GLine;
class GPolyLine;
class GView;
class DBView;
class GFilling;
class GFillingHolder;
class GDrawProvider;
class GFilterTestData;
class SilhouetteViewInfo;
struct GLod;
class TessEpsCntrl;
class FacetCntrl;
class Surface;
class Plane;
class FacetedTopology;
struct FacetingInfo;
struct TriInputBndInfo;
struct EdgeProjectPntCurveCacheInfo;
struct FaceContainmentCurveCacheInfo;
// Defined by the module, which must keep the underlying type.
enum SurfaceType : int;
enum PntWithinState : int;

// Kinds of nodes, for tables of actions. Stored files don't hold them. All curves are GNT_CURVE.
enum GNodeType : int32_t {
  GNT_NODE = 0,
  GNT_ARRAY = 2,
  GNT_BREP = 6,
  GNT_CURVE = 9,
  GNT_EDGE = 10,
  GNT_FACE = 15,
  GNT_FILTER = 17,
  GNT_GROUP = 19,
  GNT_INSTANCE = 23,
  GNT_POINT = 29,
  GNT_POLYCURVE = 30,
  GNT_POLYLINE = 31,
  GNT_POLYMESH = 32,
  GNT_REP = 33,
  GNT_TAVLINK = 34,
  GNT_DISPLAYOFFSET = 41,
  GNT_KIND42 = 42,
  GNT_EDGELOOP = 64,
  GNT_ELEMENT = 65,
  GNT_TEXT = 66,
  GNT_RICHTEXT = 67,
  GNT_BITMAP = 68,
  GNT_IMAGE = 69,
  GNT_POINTCLOUD = 70,
  GNT_TAG = 71,
  GNT_DIRECTCONTEXT = 72,
  GNT_COUNT = 73
};

// Four bits of the node flag word. Others than the first are not drawn by default.
enum VisibleType : int32_t {
  VT_VISIBLE = 0,
  VT_1 = 1,
  VT_3 = 3,
  VT_5 = 5,
  VT_TAG = 6,
  VT_HIDDEN = 7,
  VT_8 = 8,
  VT_9 = 9,
  VT_10 = 10
};
