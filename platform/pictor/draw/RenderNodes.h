// The plain records through which a tree is handed to a draw context: attributes, groups and geometry.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/draw/DrawTypes.h"

// What a header says beside the kind and the size in words.
enum RenderClass : uint32_t {
  RC_ATTRIBUTE = 0x4000,
  RC_CURVES = 0x8000,
  RC_EDGES = 0x10000,
  RC_FILLINGS = 0x20000,
  RC_TRIANGLES = 0x40000,
  RC_LINES = RC_CURVES | RC_EDGES | RC_FILLINGS,
  RC_DRAWN = RC_LINES | RC_TRIANGLES,
  RC_GEOMETRY = 0x100000
};

enum RenderKind : uint32_t {
  RK_CURVE = 1,
  RK_TRIMMED_CURVE = 2,
  RK_POLYLINE = 3,
  RK_TRIMMED_POLYLINE = 4,
  RK_BITMAP = 5,
  RK_IMAGE = 6,
  RK_TEXT = 7,
  RK_POLYMESH = 8,
  RK_TRIMMED_POLYMESH = 9,
  RK_MESH_SILHOUETTES = 10,
  RK_MESH_BOUNDARY = 11,
  RK_MESH_INTERNAL_EDGES = 12,
  RK_TRIMMED_MESH_SILHOUETTES = 13,
  RK_TRIMMED_MESH_BOUNDARY = 14,
  RK_TRIMMED_MESH_INTERNAL_EDGES = 15,
  RK_FACE = 16,
  RK_TRIMMED_FACE = 17,
  RK_FACE_SILHOUETTES = 18,
  RK_FACE_EDGE = 19,
  RK_TRIMMED_FACE_EDGE = 20,
  RK_FACE_FILLING = 21,
  RK_TRIMMED_FACE_FILLING = 22,
  RK_POINT = 24,
  RK_CURVE_25 = 25,
  RK_CURVE_26 = 26,
  RK_TAG_GROUP = 29,
  RK_ELEMENT = 31,
  RK_COLOR = 33,
  RK_LINE_WIDTH = 34,
  RK_LINE_PATTERN = 35,
  RK_COMM_ATTR = 36,
  RK_MATERIAL = 37,
  RK_MATRIX = 38,
  RK_CLIPPING = 39,
  RK_ZBUFFER_ATTR = 40,
  RK_STYLE = 41,
  RK_CANVAS = 42,
  RK_VIEWPORT_PASS = 43,
  RK_VIEWPORT = 44,
  RK_GROUP = 45,
  RK_VISI = 46,
  RK_POLYCURVE = 47,
  RK_IMPOSTER = 48,
  RK_DIRECT_CONTEXT = 49,
  RK_CUSTOM_GEOM = 50,
  RK_CUSTOM_ATTR = 51,
  RK_FACE_GROUP = 61,
  RK_RICH_TEXT = 88,
  RK_COUNT = 89
};

constexpr uint32_t RF_CLIPPING_ON = 1u << 29;            // of a clipping node
constexpr uint32_t RF_WIDTH_IS_MODEL_LENGTH = 1u << 22;  // of a line-width node: divide by the view's scale
constexpr uint32_t RF_FILLING_KEPT = 1u << 22;           // of a filling node; trimmed nodes take it over, as the next
constexpr uint32_t RF_EDGE_KEPT = 1u << 26;              // of an edge node

constexpr uint32_t makeRenderHeader(uint32_t kind, uint32_t words, uint32_t classes) {
  return kind | words << 8 | classes;
}

struct GRenderNode {
  uint32_t header;

  explicit constexpr GRenderNode(uint32_t header) : header(header) {}
  constexpr uint32_t getKind() const { return header & 0xFF; }
};

// Attributes. New ones hold the defaults with which a drawing starts.

struct GColorRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_COLOR, 2, RC_ATTRIBUTE | RC_DRAWN);
  uint32_t color;  // red, green, blue from the lowest byte; the highest is the transparency
  explicit GColorRenderNode(uint32_t color = 0) : GRenderNode(HEADER), color(color) {}
};

struct GLineWidthRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_LINE_WIDTH, 2, RC_ATTRIBUTE | RC_LINES);
  float width;
  explicit GLineWidthRenderNode(float width = 1) : GRenderNode(HEADER), width(width) {}
};

struct GLinePatternRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_LINE_PATTERN, 5, RC_ATTRIBUTE | RC_LINES);
  int32_t id = -1;
  Arr<double> dashes;  // empty: a solid line
  uint32_t last = 0;
  GLinePatternRenderNode() : GRenderNode(HEADER) {}
};

struct GCommAttrRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_COMM_ATTR, 4, RC_ATTRIBUTE | RC_DRAWN);
  uint32_t data[3] = {0, 0,
                      0};  // the second is the viewport's colour; the third has the raster operation in bits 16-19
  GCommAttrRenderNode() : GRenderNode(HEADER) {}
};

struct GZBufferAttrRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_ZBUFFER_ATTR, 4, RC_ATTRIBUTE | RC_DRAWN);
  uint32_t data[3] = {0, 0, 0};
  GZBufferAttrRenderNode() : GRenderNode(HEADER) {}
};

struct GMaterialRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_MATERIAL, 3, RC_ATTRIBUTE | RC_TRIANGLES);
  RefPtr<Counted> material;
  GMaterialRenderNode() : GRenderNode(HEADER) {}
};

struct GMatrixRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_MATRIX, 25, RC_ATTRIBUTE | RC_DRAWN);
  Trf trf;
  GMatrixRenderNode() : GRenderNode(HEADER) {}
};

struct GClippingRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_CLIPPING, 1, RC_ATTRIBUTE | RC_DRAWN);
  GClippingRenderNode() : GRenderNode(HEADER) {}
  bool isOn() const { return (header & RF_CLIPPING_ON) != 0; }
};

struct GStyleRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_STYLE, 7, RC_ATTRIBUTE | RC_DRAWN);
  enum Flags : uint32_t {
    SF_EXCLUDED = 1,         // given to line attributes
    SF_KEEP_BACKGROUND = 2,  // background colour and surface parameters stay; an export has no filling lines
    SF_FACE_STYLE = 4
  };
  // -1: an ordinary line. 0 and up: the same line drawn again in a hidden style, which gives way only to faces that may
  // hide it for good.
  int32_t style = -1;
  uint32_t flags = 0;
  RefPtr<Counted> refs[2];
  GStyleRenderNode() : GRenderNode(HEADER) {}
};

struct GCustomAttrRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_CUSTOM_ATTR, 1, RC_ATTRIBUTE | RC_DRAWN);
  GCustomAttrRenderNode() : GRenderNode(HEADER) {}
};

// The brackets around what is drawn stand in GContextInfos.h, with the infos that they hold.

struct GCanvasRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_CANVAS, 1, RC_DRAWN);
  GCanvasRenderNode() : GRenderNode(HEADER) {}
};

// Geometry.

struct GVisiRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_VISI, 8, RC_GEOMETRY | RC_CURVES);
  double point[3] = {0, 0, 0};
  SiftLayer layer = SiftModelDefault;  // only faces that share a bit hide the point
  GVisiRenderNode() : GRenderNode(HEADER) {}
};

struct GImposterRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_IMPOSTER, 1, RC_GEOMETRY | RC_TRIANGLES);
  GImposterRenderNode() : GRenderNode(HEADER) {}
};

struct GDirectContext3DRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_DIRECT_CONTEXT, 1, RC_GEOMETRY | RC_TRIANGLES);
  GDirectContext3DRenderNode() : GRenderNode(HEADER) {}
};

struct GCustomGeomRenderNode : GRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(RK_CUSTOM_GEOM, 1, RC_GEOMETRY | RC_TRIANGLES);
  GCustomGeomRenderNode() : GRenderNode(HEADER) {}
};

struct GObjRenderNode : GRenderNode {
  SiftLayer layer;
  GNode const* object;  // may be null
  GObjRenderNode(uint32_t header, SiftLayer layer, GNode const* object)
      : GRenderNode(header), layer(layer), object(object) {}
};

struct GGroupRenderNode : GObjRenderNode {
  static constexpr uint32_t PLAIN = makeRenderHeader(RK_GROUP, 4, RC_DRAWN);
  static constexpr uint32_t TAG = makeRenderHeader(RK_TAG_GROUP, 4, RC_DRAWN);
  static constexpr uint32_t FACE = makeRenderHeader(RK_FACE_GROUP, 4, RC_DRAWN);
  using GObjRenderNode::GObjRenderNode;
};

struct GGeomRenderNode : GObjRenderNode {
  using GObjRenderNode::GObjRenderNode;
};

// A node around an object that has one kind of geometry.
template <uint32_t KIND, uint32_t CLASSES, class BASE = GGeomRenderNode>
struct GObjectRenderNode : BASE {
  static constexpr uint32_t HEADER = makeRenderHeader(KIND, 4, RC_GEOMETRY | CLASSES);
  explicit GObjectRenderNode(GNode const* object = nullptr, SiftLayer layer = SiftModelDefault)
      : BASE(HEADER, layer, object) {}
};

struct GCurveRenderNode : GObjectRenderNode<RK_CURVE, RC_CURVES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GPolylineRenderNode : GObjectRenderNode<RK_POLYLINE, RC_CURVES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GPolymeshRenderNode : GObjectRenderNode<RK_POLYMESH, RC_TRIANGLES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GPolymeshSilhouettesRenderNode : GObjectRenderNode<RK_MESH_SILHOUETTES, RC_CURVES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GPolymeshBoundaryRenderNode : GObjectRenderNode<RK_MESH_BOUNDARY, RC_CURVES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GPolymeshInternalEdgesRenderNode : GObjectRenderNode<RK_MESH_INTERNAL_EDGES, RC_CURVES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GFaceRenderNode : GObjectRenderNode<RK_FACE, RC_TRIANGLES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GFaceSilhouettesRenderNode : GObjectRenderNode<RK_FACE_SILHOUETTES, RC_EDGES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GFaceEdgeRenderNode : GObjectRenderNode<RK_FACE_EDGE, RC_EDGES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GFaceFillingRenderNode : GObjectRenderNode<RK_FACE_FILLING, RC_FILLINGS> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GPointRenderNode : GObjectRenderNode<RK_POINT, RC_CURVES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GPolyCurveRenderNode : GObjectRenderNode<RK_POLYCURVE, RC_CURVES> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GBitmapRenderNode : GObjectRenderNode<RK_BITMAP, RC_CURVES> {
  using GObjectRenderNode::GObjectRenderNode;
};

// These have handlers of their own.
struct GTextRenderNode : GObjectRenderNode<RK_TEXT, RC_CURVES, GObjRenderNode> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GRichTextRenderNode : GObjectRenderNode<RK_RICH_TEXT, RC_CURVES, GObjRenderNode> {
  using GObjectRenderNode::GObjectRenderNode;
};
struct GImageRenderNode : GObjectRenderNode<RK_IMAGE, RC_TRIANGLES, GObjRenderNode> {
  using GObjectRenderNode::GObjectRenderNode;
};

// The visible parts of geometry. They have their own copies of everything but the object.

template <uint32_t KIND, uint32_t WORDS, uint32_t CLASSES>
struct GTrimmedRenderNode : GGeomRenderNode {
  static constexpr uint32_t HEADER = makeRenderHeader(KIND, WORDS, RC_GEOMETRY | CLASSES);
  explicit GTrimmedRenderNode(GNode const* object = nullptr, SiftLayer layer = SiftModelDefault)
      : GGeomRenderNode(HEADER, layer, object) {}
};

struct GTrimmedCurveRenderNode : GTrimmedRenderNode<RK_TRIMMED_CURVE, 8, RC_CURVES> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  double t0 = 0, t1 = 1;
};
struct GTrimmedFaceEdgeRenderNode : GTrimmedRenderNode<RK_TRIMMED_FACE_EDGE, 8, RC_EDGES> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  double t0 = 0, t1 = 1;
};
struct GTrimmedPolylineRenderNode : GTrimmedRenderNode<RK_TRIMMED_POLYLINE, 6, RC_CURVES> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  Arr<double[3]> points;
};
struct GTrimmedPolymeshRenderNode : GTrimmedRenderNode<RK_TRIMMED_POLYMESH, 8, RC_TRIANGLES> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  Arr<int> counts;
  Arr<double[3]> points;
};
struct GTrimmedPolymeshSilhouettesRenderNode : GTrimmedRenderNode<RK_TRIMMED_MESH_SILHOUETTES, 16, RC_CURVES> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  double p0[3] = {0, 0, 0}, p1[3] = {0, 0, 0};
};
struct GTrimmedPolymeshBoundaryRenderNode : GTrimmedRenderNode<RK_TRIMMED_MESH_BOUNDARY, 16, RC_CURVES> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  double p0[3] = {0, 0, 0}, p1[3] = {0, 0, 0};
};
struct GTrimmedPolymeshInternalEdgesRenderNode : GTrimmedRenderNode<RK_TRIMMED_MESH_INTERNAL_EDGES, 16, RC_CURVES> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  double p0[3] = {0, 0, 0}, p1[3] = {0, 0, 0};
};
struct GTrimmedFaceRenderNode : GTrimmedRenderNode<RK_TRIMMED_FACE, 10, RC_TRIANGLES> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  Arr<int> counts;
  Arr<double[3]> points;
  Arr<double[2]> uvs;
};
struct GTrimmedFaceFillingRenderNode : GTrimmedRenderNode<RK_TRIMMED_FACE_FILLING, 10, RC_FILLINGS> {
  using GTrimmedRenderNode::GTrimmedRenderNode;
  Arr<int> counts;
  Arr<double[3]> points;
  Arr<double[2]> uvs;
};

// Hosts know these words.
static_assert(GColorRenderNode::HEADER == 0x7C221 && GLineWidthRenderNode::HEADER == 0x3C222 &&
              GLinePatternRenderNode::HEADER == 0x3C523);
static_assert(GGroupRenderNode::TAG == 0x7841D && GGroupRenderNode::FACE == 0x7843D &&
              GGroupRenderNode::PLAIN == 0x7842D);
static_assert(GCurveRenderNode::HEADER == 0x108401 && GBitmapRenderNode::HEADER == 0x108405 &&
              GImageRenderNode::HEADER == 0x140406 && GRichTextRenderNode::HEADER == 0x108458 &&
              GPolymeshRenderNode::HEADER == 0x140408 && GPolymeshSilhouettesRenderNode::HEADER == 0x10840A &&
              GFaceRenderNode::HEADER == 0x140410 && GFaceSilhouettesRenderNode::HEADER == 0x110412 &&
              GFaceEdgeRenderNode::HEADER == 0x110413 && GFaceFillingRenderNode::HEADER == 0x120415 &&
              GPointRenderNode::HEADER == 0x108418 && GPolyCurveRenderNode::HEADER == 0x10842F);
static_assert(GTrimmedCurveRenderNode::HEADER == 0x108802 && GTrimmedFaceEdgeRenderNode::HEADER == 0x110814 &&
              GTrimmedPolylineRenderNode::HEADER == 0x108604 && GTrimmedPolymeshRenderNode::HEADER == 0x140809 &&
              GTrimmedPolymeshSilhouettesRenderNode::HEADER == 0x10900D && GTrimmedFaceRenderNode::HEADER == 0x140A11 &&
              GTrimmedFaceFillingRenderNode::HEADER == 0x120A16);
