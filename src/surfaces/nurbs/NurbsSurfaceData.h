// A NURBS surface as the host hands it in and gets it back.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class ADumpContext;

class NurbsSurfaceData {
 public:
  NurbsSurfaceData() = default;  // empty, with degrees of -1

  // Control points are Cartesian, not multiplied by their weights, with v fastest. Weights: none, or one for each point.
  // Equal weights that are practically zero become 1. Throws when the arguments make no surface.
  static Owner<NurbsSurfaceData> create(int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV,
                                        Arr<XYZ> const& controlPoints, Arr<double> const& weights,
                                        bool reverseOrientation);
  void clear() { *this = NurbsSurfaceData(); }
  bool isValid() const;
  void dump(ADumpContext& context) const;

  int getDegreeU() const { return m_degreeU; }
  int getDegreeV() const { return m_degreeV; }
  Arr<double> const& getKnotsU() const { return m_knotsU; }
  Arr<double> const& getKnotsV() const { return m_knotsV; }
  Arr<XYZ> const& getControlPoints() const { return m_controlPoints; }
  bool getIsRational() const { return m_isRational; }  // the weights aren't all equal
  Arr<double> const& getWeights() const { return m_weights; }
  bool getReverseOrientation() const { return m_reverseOrientation; }  // the normal points against Su x Sv

  NurbsSurfaceData* __cloneForAPIOnly() const { return new NurbsSurfaceData(*this); }

 private:
  NurbsSurfaceData(int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV,
                   Arr<XYZ> const& controlPoints, Arr<double> const& weights, bool reverseOrientation);

  int m_degreeU = -1;
  int m_degreeV = -1;
  Arr<double> m_knotsU;
  Arr<double> m_knotsV;
  Arr<XYZ> m_controlPoints;
  bool m_isRational = false;
  Arr<double> m_weights;
  bool m_reverseOrientation = false;
};
