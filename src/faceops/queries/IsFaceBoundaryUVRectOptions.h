// Whether a face is a rectangle in its parameter plane.
#pragma once

class Face;

class IsFaceBoundaryUVRectOptions {
 public:
  IsFaceBoundaryUVRectOptions() = default;
  IsFaceBoundaryUVRectOptions(IsFaceBoundaryUVRectOptions const* options) {  // null: the defaults
    if (options) *this = *options;
  }

  IsFaceBoundaryUVRectOptions& setUVTol(double tol) {  // a negative one is ignored
    if (tol >= 0) m_uvTol = tol;
    return *this;
  }
  IsFaceBoundaryUVRectOptions& setAllowSingularities(bool on) {
    m_allowSingularities = on;
    return *this;
  }
  IsFaceBoundaryUVRectOptions& setOnlyAllowFourEdges(bool on) {
    m_onlyAllowFourEdges = on;
    return *this;
  }
  double getUVTol() const { return m_uvTol; }
  bool getAllowSingularties() const { return m_allowSingularities; }
  bool getOnlyAllowFourEdges() const { return m_onlyAllowFourEdges; }
  void setDefaultOptions() { *this = IsFaceBoundaryUVRectOptions(); }

 private:
  double m_uvTol = 1e-9;              // how far from an isoline a side may be
  bool m_allowSingularities = true;   // a side may have collapsed to a pole of the surface
  bool m_onlyAllowFourEdges = false;  // a side may not consist of several edges
};

// Whether the only loop of the face consists of four sides along isolines. Null options: the defaults.
bool isFaceBoundaryUVRect(Face const* face, IsFaceBoundaryUVRectOptions const* options = nullptr);
