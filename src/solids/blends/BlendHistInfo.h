// How the faces and edges of a blend are named in the history.
#pragma once

#include "basalt/system/ElementId.h"
#include "history/HistTypes.h"

// How side faces and edges form their keys.
enum BlendHistScheme : int {};

struct BlendHistInfo {
  FaceHistType m_bottomEndFaceType = ExtrusionEnd0;
  FaceHistType m_topEndFaceType = ExtrusionEnd1;
  FaceHistType m_sideFaceType = BlendSideFace;
  EdgeHistType m_rulingEdgeType = BlendSideEdge;  // from one section to the other
  EdgeHistType m_profileEdgeType = BlendEdge;     // along a section
  ElementId m_elementId;                          // the graphics style of the end faces, unless it is -1
  BlendHistScheme m_scheme = BlendHistScheme(0);

  BlendHistInfo() = default;
  explicit BlendHistInfo(BlendHistScheme scheme) : m_scheme(scheme) {}
  BlendHistInfo(FaceHistType bottomEndFace, FaceHistType topEndFace, FaceHistType sideFace, EdgeHistType rulingEdge,
                EdgeHistType profileEdge, ElementId elementId, BlendHistScheme scheme)
      : m_bottomEndFaceType(bottomEndFace),
        m_topEndFaceType(topEndFace),
        m_sideFaceType(sideFace),
        m_rulingEdgeType(rulingEdge),
        m_profileEdgeType(profileEdge),
        m_elementId(elementId),
        m_scheme(scheme) {}
};
