// The drawing state with which faces, lines and points enter the hidden-line engine. All pieces that are cut from one
// thing share its state, on every tracing task; it goes with the last of them.
#pragma once

#include <cstdint>

#include "VHLR/bsp/PageTolerances.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/draw/GStyleStackOverrider.h"

class GContextElementInfo;
class GDrawProvider;
class GNode;
class HolderVHLR;
class ObjectBaseVHLR;

// Colours are words: red, green and blue in bytes 0 to 2, the transparency in byte 3, 0 opaque and 255 clear.
constexpr uint32_t COLOR_MASK = 0xFFFFFF;
constexpr uint32_t getTransparency(uint32_t color) { return color >> 24; }

// What kind of thing a line belongs to.
enum GLineTypeVhlr : uint32_t {
  VhlrLineFaceFilling = 0,
  VhlrLineSilhouette = 1,
  VhlrLineEdge = 2,
  VhlrLineCurve = 3,
  VhlrLinePolymesh = 4,
  VhlrLinePoint = 5
};

// Of one viewport. New ones are those of a parallel view without a provider.
class GViewportAttrVhlr : public Counted {
 public:
  Trf4 m_projection;       // the identity unless the view is perspective
  double m_depthUnit = 1;  // perspective: the depth of the view's space in steps of a depth buffer
  double m_xyTolerance = PAGE_EPS;
  double m_depthTolerance = PAGE_EPS;
  RefPtr<GDrawProvider> m_drawProvider;  // may be null
  bool m_isPerspective = false;
  bool m_hidesCoincidentLines = false;  // a line along an edge is hidden by the edge's face
  bool m_exportsLines = false;
  // Spans the depths of all faces and fragments that were ever made for the viewport.
  double m_minZ = UNSET_DOUBLE, m_maxZ = -UNSET_DOUBLE;

  GViewportAttrVhlr();
  ~GViewportAttrVhlr() override;
};

// Of one element, or of a tag in it.
class GElementAttrVhlr : public Counted {
 public:
  enum Flags : uint32_t {
    EF_IN_FRONT = 0x1,       // the provider classifies the representation
    EF_FLAGGED = 0x2,        // hides nothing that has the next flag
    EF_SPECIAL = 0x4,        // it is of class 10
    EF_MARKED = 0x8,         // meets only marked things
    EF_SHOWS_HIDDEN = 0x10,  // styled lines behind it may stay
    EF_NOT_PAINTED = 0x20,   // its faces only hide
    EF_PERSPECTIVE = 0x40,   // as the viewport's
    EF_TAG = 0x80,
    EF_CROP_MASK = 0x100  // hides everything
  };

  GStyleStackOverrider m_styleOverrides;
  RefPtr<GViewportAttrVhlr> const m_viewportAttr;  // never null
  RefPtr<GContextElementInfo> m_elementInfo;       // may be null
  uint32_t m_siftFlags = 0;                        // the layer and passes in which it is drawn
  uint32_t m_flags = 0;

  // Takes the perspective flag from the viewport's. Without one: the crash call, and the state of a plain viewport.
  GElementAttrVhlr(GViewportAttrVhlr* viewportAttr, GContextElementInfo* elementInfo, uint32_t siftFlags);
  GElementAttrVhlr(GElementAttrVhlr const& o);
  ~GElementAttrVhlr() override;

  bool isPerspective() const { return (m_flags & EF_PERSPECTIVE) != 0; }
  int getElementId() const;  // -1: none
};

// Whether both belong to one element as the same view shows it. Things without an element belong together.
bool haveSameElement(GElementAttrVhlr const& a, GElementAttrVhlr const& b);

class GLinePatternVhlr : public Counted {
 public:
  Arr<double> m_dashes;  // dashes and gaps in turn
  int m_code = -1;       // -1: solid
};

// Where the quad-tree engine took the line from, while its lines go through the invisible-lines pass.
struct LineBackLink {
  Owner<ObjectBaseVHLR>* m_slot = nullptr;
  HolderVHLR* m_holder = nullptr;
};

class GLineAttrVhlr : public Counted {
 public:
  enum Flags : uint32_t { LF_TYPE = 0x7, LF_EXCLUDED = 0x8, LF_HORIZON = 0x10 };

  int64_t m_faceId = 0;                          // 0: of no face
  int m_entityNumber = 0;                        // one a drawn curve: lines of one number are joined
  GNode const* m_object = nullptr;               // what was drawn; not owned, may be null
  RefPtr<GElementAttrVhlr> const m_elementAttr;  // never null
  RefPtr<GLinePatternVhlr> m_pattern;            // may be null
  Owner<LineBackLink> m_backLink;                // null in the draw context
  uint32_t m_color = 0;
  float m_width = 0;
  int m_style = -1;  // -1: an ordinary line; else a line drawn in a hidden style
  uint32_t m_flags = 0;

  // Without an element's: the crash call, and the state of a plain one.
  explicit GLineAttrVhlr(GElementAttrVhlr* elementAttr);
  ~GLineAttrVhlr() override;

  GLineTypeVhlr getLineType() const { return static_cast<GLineTypeVhlr>(m_flags & LF_TYPE); }
  bool isStyled() const { return m_style != -1; }
  GViewportAttrVhlr const& getViewportAttr() const { return *m_elementAttr->m_viewportAttr; }
};

class GPolymeshAttrVhlr : public Counted {
 public:
  enum Flags : uint32_t {
    PF_FACE_STYLE = 0x1,
    PF_KEEP_BACKGROUND = 0x2,  // surface parameters are wanted, and faces in the colour of the background are painted
    PF_IMAGE = 0x4,            // never painted
    PF_PROBE = 0x8,            // not painted: only asks whether anything would be
    PF_HAS_OUTPUT = 0x10,      // some part was found visible
    PF_UNION = 0x20,           // its polygons wait for the whole mesh
    PF_FILLED = 0x40           // clear only because its filling is exported in its place
  };

  int64_t m_faceId = 0;
  int m_entityNumber = 0;
  RefPtr<GElementAttrVhlr> const m_elementAttr;  // never null
  Arr<double[3]> m_points;                       // of a mesh whose triangles hold indices; filled by the engine
  Arr<double[2]> m_uvs;                          // one a point, or empty
  uint32_t m_color = 0;
  bool m_isCutFace = false;
  uint32_t m_flags = 0;

  // Without an element's: the crash call, and the state of a plain one.
  explicit GPolymeshAttrVhlr(GElementAttrVhlr* elementAttr);
  ~GPolymeshAttrVhlr() override;

  GViewportAttrVhlr& getViewportAttr() const { return *m_elementAttr->m_viewportAttr; }
};
