// Whether two neighbouring faces may become one.
#pragma once

class Face;
class TessEpsCntrl;

struct MergeCheckOptions {
  bool m_checkBoundaryPoints =
      true;        // all stored boundary points of the second face must lie on the first one's surface
  int m_mode = 0;  // 0: planes only; 1 and more: any surfaces with a usable map between them
};

// Both must be active, lie on one surface with normals that agree, and share an edge. Null options: the defaults.
bool shouldMergeFaces(Face const* first, Face const* second, TessEpsCntrl const* tolerances,
                      MergeCheckOptions const* options = nullptr);
