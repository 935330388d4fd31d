// Which pieces the intersection of a face with a surface has.
#pragma once

struct IntersectFaceWithSurfaceOptions {
  bool m_flipSurfaceNormal = false;          // the pieces run the other way
  bool m_dontSplitAtInteriorPoints = false;  // where the curve only touches the boundary it runs on
  bool m_omitXSegsCoincWithEdges = false;    // no pieces along edges that lie in the surface
  bool m_omitTangentialXSegs = false;        // none along which the face touches the surface

  bool flipSurfaceNormal() const { return m_flipSurfaceNormal; }
  bool dontSplitAtInteriorPoints() const { return m_dontSplitAtInteriorPoints; }
  bool omitXSegsCoincWithEdges() const { return m_omitXSegsCoincWithEdges; }
  bool omitTangentialXSegs() const { return m_omitTangentialXSegs; }

  IntersectFaceWithSurfaceOptions& setFlipSurfaceNormal(bool flip) { return set(m_flipSurfaceNormal, flip); }
  IntersectFaceWithSurfaceOptions& setDontSplitAtInteriorPoints(bool dont) {
    return set(m_dontSplitAtInteriorPoints, dont);
  }
  IntersectFaceWithSurfaceOptions& setOmitXSegsCoincWithEdges(bool omit) {
    return set(m_omitXSegsCoincWithEdges, omit);
  }
  IntersectFaceWithSurfaceOptions& setOmitTangentialXSegs(bool omit) { return set(m_omitTangentialXSegs, omit); }

 private:
  IntersectFaceWithSurfaceOptions& set(bool& flag, bool value) {
    flag = value;
    return *this;
  }
};
