// A side of a quilt patch that collapses into a point.
#pragma once

#include "basalt/Objects.h"

class ADumpContext;

// What stands where a singularity id is expected: an ordinary point, and a singular place that is no single point.
constexpr int NO_SINGULARITY = -1;
constexpr int SINGULARITY_WITHOUT_POINT = -2;

// The iso-line of the quilt on which one parameter varies and the other is constant, while the point in space stays the same.
// All singularities at one point of space share the id that the quilt gave it. Unset unless the varying index is 0 or 1.
class QuiltPatchSingularity : public AObject {
 public:
  A_RUNTIME(QuiltPatchSingularity, AObject)

  QuiltPatchSingularity() = default;
  QuiltPatchSingularity(int varyingIdx, int uvEvaluPntId, double constQuiltParam, double const* pnt);
  QuiltPatchSingularity(QuiltPatchSingularity const& other) = default;
  QuiltPatchSingularity& operator=(QuiltPatchSingularity const& other) = default;

  void set(int varyingIdx, int uvEvaluPntId, double constQuiltParam, double const* pnt);
  void set(QuiltPatchSingularity const& other);

  double getConstQuiltParam() const { return m_constQuiltParam; }
  double const (&getSingulPoint() const)[3] { return m_singulPnt; }
  int getVaryingIdx() const { return m_varyingIdx; }
  int getUvEvaluPntId() const { return m_uvEvaluPntId; }

  bool isSet() const { return m_varyingIdx == 0 || m_varyingIdx == 1; }
  bool isEqual(QuiltPatchSingularity const& other) const;
  bool matchUV(double const* uv) const;  // whether these quilt parameters lie on the line

  void dump(ADumpContext& context) const override;

 private:
  double m_constQuiltParam = 0;
  double m_singulPnt[3] = {0, 0, 0};
  int m_varyingIdx = -1;
  int m_uvEvaluPntId = -1;
};
