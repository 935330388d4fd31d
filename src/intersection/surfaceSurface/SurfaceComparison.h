// What a comparison of two surfaces was asked, and what it found on the way.
#pragma once

#include "basalt/Geometry.h"

class Surface;
class TessEpsCntrl;

class SurfaceComparison {
 public:
  // trf moves the first surface. The outputs may be null.
  SurfaceComparison(Surface const& surf1, Surface const& surf2, Trf const* trf, TessEpsCntrl const* tols,
                    bool* foundMap, TrfUV* map, bool* orientationsAgree);

  Trf const* getTrf() const { return m_trf; }
  TessEpsCntrl const* getTols() const { return m_tols; }
  double getTol() const { return m_tol; }

  // The frame in which the first surface lies after it was moved, and that of the second.
  template <class Kind>
  Frame getFrame1(Kind const& surf1) const {
    Frame frame = getFrame2(surf1);
    if (m_trf) (void)frame.transform(*m_trf);
    return frame;
  }
  template <class Kind>
  Frame getFrame2(Kind const& surf2) const {
    Frame frame;
    surf2.getVecs(frame.m_x, frame.m_y, frame.m_z, frame.m_origin);
    return frame;
  }

  // Whether a deviation is within the tolerance. One that is more than rounding ends exactness.
  bool accepts(double deviation);
  // 1 for the same sense, -1 for the opposite one, 0 for other directions.
  int compareDirections(double const* dir1, double const* dir2);
  bool isExact() const { return m_isExact; }
  void noteExactness(bool isExact) { m_isExact = m_isExact && isExact; }

  // Surfaces that don't coincide are compared further only for the sake of the map.
  bool wantsMap() const { return m_map; }
  bool wantsOrientation() const { return m_orientationsAgree; }
  // There is a map. Asks for it only where the caller needs it or the orientation: kinds names the surfaces in a warning.
  template <class MakeMap>
  void setMap(char const* kinds, MakeMap makeMap) {
    if (m_foundMap) *m_foundMap = true;
    if (m_map || m_orientationsAgree) storeMap(makeMap(), kinds);
  }
  void setOrientationsAgree(bool agree) { *m_orientationsAgree = agree; }
  bool flagsDiffer() const { return m_flagsDiffer; }

 private:
  void storeMap(TrfUV const& map, char const* kinds);

  Trf const* m_trf;
  TessEpsCntrl const* m_tols;
  double m_tol;
  bool m_flagsDiffer;  // of orientation, once the first surface is moved
  bool m_isExact = true;
  bool* m_foundMap;
  TrfUV* m_map;
  bool* m_orientationsAgree;
};
