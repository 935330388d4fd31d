// What merging the coincident faces of a geometry checks.
#pragma once

struct MergeFacesOptions {
  bool m_validateMergedFaces = true;
  bool m_checkForGeometricInaccuraciesBeforeMergingFaces = true;
  int m_mode = 0;  // 0: only planar faces are merged
};
