// The hatching or solid fill of a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "basalt/Text.h"
#include "basalt/geometry/XYZ.h"
#include "pictor/nodes/FillPattern.h"
#include "pictor/nodes/NodeTypes.h"

struct GFillingLine {
  int family = 0;
  double a[2] = {0, 0}, b[2] = {0, 0};  // (u, v) of its ends
  static ARuntimeClass const* s_GetARunTimeClass();
};

// Owned by its face. Pattern and placement; explicit lines replace the pattern when it is drawn.
class GFilling {
  A_RUNTIME_PLAIN(GFilling)

  // Neither ModelPattern nor AlignedPattern: a drafting pattern.
  enum Flags : uint32_t { ModelPattern = 0x1, AlignedPattern = 0x2, Solid = 0x4, NotDrawn = 0x10, Transparent = 0x20 };
  using Line = GFillingLine;

  explicit GFilling(GFace* face = nullptr) : m_pFace(face) {}
  GFilling(GFilling const&) = delete;
  GFilling& operator=(GFilling const&) = delete;
  void assign(GFilling const& o);  // everything but the owning face

  uint32_t getFlags() const { return m_flags; }
  void setFlags(uint32_t flags) { m_flags = flags; }
  ElementId getFillPatternId() const { return m_patternId; }
  uint32_t getFillPatternExtra() const { return m_patternExtra; }
  ElementId getFilterKey() const { return m_gStyleId; }

  // Origin and direction of the pattern in space, and the face's parameters at the origin. Fails when never placed.
  Err getFaceHatchingPlacement(double origin[3], double dir[3], double* scale, bool* flag, double uv[2]) const;
  // Without a pattern the families stay as long as the id does.
  Err placeFaceHatching(double const origin[3], double const dir[3], double scale, bool flag,
                        FillPattern const* pattern, ElementId patternId, uint32_t patternExtra, bool);

  void addFillingLine(int family, double const uvStart[2], double const uvEnd[2]);
  Arr<Line> const& getFillingLines() const { return m_lines; }
  Arr<FillGrid> const& getFamilies() const { return m_families; }  // of the pattern
  GFace const* getFace() const { return m_pFace; }

 private:
  GFace* m_pFace = nullptr;
  uint32_t m_flags = 0, m_patternExtra = 0;
  ElementId m_patternId, m_gStyleId;
  bool m_isPlaced = false, m_placementFlag = false;
  XYZ m_origin, m_dir;
  double m_scale = 1;
  Arr<Line> m_lines;
  Arr<FillGrid> m_families;
};

// Shares a filling that the host has made for a face, or the face's own.
class GFillingHolder : public Counted {
 public:
  GFillingHolder() = default;
  explicit GFillingHolder(GFilling* filling) : m_filling(filling) {}  // not owned
  virtual GFilling* getFilling() const;                               // null: none

 private:
  GFilling* m_filling = nullptr;
};
