// Loops that cross themselves, by the present and by former rules.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class EdgeLoop;
class Face;
class TessEpsCntrl;
class EdgesIntersectVersion;
struct PntOnEdge;

// 0, 1 or 2 for the rules of that time; no version at all, or a higher one, for those of today.
class EdgeLoop_intersectsSelfVersion {
 public:
  explicit EdgeLoop_intersectsSelfVersion(int version) : m_version(version) {}
  int getVersion() const { return m_version; }

 private:
  int m_version;
};

// The tags name the two edges that cross, -1 without them, and may be null.
bool edgeLoopIntersectsSelfOLD(EdgeLoop const* loop, int checkType, TessEpsCntrl const& tol, bool ignoreDegenerateEdges,
                               bool useOldModel, bool newerRules, int* tag1, int* tag2,
                               EdgesIntersectVersion const* version);

// The versions that one test hands to the next; empty for the present rules.
void getEdgeLoopIntersectsSelfOLDVersionForIntersectsSelf(int version, Owner<EdgesIntersectVersion>* out);
void getEdgesIntersectVersionForEdgeLoopIntersectsSelfOLD(int version, Owner<EdgesIntersectVersion>* out);

// Whether the edge ends, all at one vertex of the face, pair up without crossing.
Err borderlineIntOfEdgesAtVertexOnFace(Face const* face, Arr<PntOnEdge>* pnts, bool* isBorderline);
