// A surface's plane data, computed once for a row of coincidence tests.
#pragma once

class PlaneDataCache {
 public:
  void set(double const (*origin)[3], double const* normal) {
    m_isSet = true;
    m_origin = origin;
    for (int i = 0; i < 3; ++i) m_normal[i] = normal[i];
  }
  void setEmpty() {  // computed, and the surface has no plane
    m_isSet = true;
    m_origin = nullptr;
  }
  bool isSet() const { return m_isSet; }
  bool isEmpty() const { return m_isSet && !m_origin; }
  double const (*getOriginPtr() const)[3] { return m_origin; }  // into the plane that the data came from
  double const* getNormal() const { return m_normal; }

 private:
  bool m_isSet = false;
  double const (*m_origin)[3] = nullptr;
  double m_normal[3] = {0, 0, 0};
};
