// How the side faces of a blend through several sections hang together.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"
#include "solids/blends/BlendSection.h"
#include "solids/blends/CurveBlender.h"
#include "solids/blends/VertexPair.h"

class GeomGenerator;

// One side face, before it is made. A face spans as many sections as its vertices can be followed through one to one.
// Neighbours are numbers of faces, -1 for none.
struct MSSBFaceDetails {
  int m_firstSection = -1, m_lastSection = -1;
  // Ids in the history, on the first section and on the next.
  int m_startVertexId = -1, m_startVertexIdOnNext = -1;
  int m_endVertexId = -1, m_endVertexIdOnNext = -1;
  int m_startNeighbor = -1, m_endNeighbor = -1;
  int m_faceBelow = -1, m_faceAbove = -1;
  XYZ m_firstStartPnt, m_lastStartPnt;
  Arr<GCurve const*>
      m_sectionCurves;  // one a section; the first or the last is null where the face narrows to a vertex

  bool isValid() const { return m_sectionCurves.size() >= 2; }
};

class MSSBConnectionHelper {
 public:
  // Does all the work. One set of pairs from each section to the next, in the numbers of the sections, which must outlive
  // this object. The generator gives the ids of the vertices.
  MSSBConnectionHelper(OwnerArr<BlendSection>* sections, Arr<crs::Set<VertexPair>>* vertexPairSets,
                       GeomGenerator* geomGenerator);

  bool isValid() const { return m_isValid; }
  int getNumFaces() const { return m_numFaces; }
  OwnerArr<MSSBFaceDetails> const& getFaceDetails() const { return m_faceDetails; }
  // From 0 to 1, by the distances between the sections. ERR_SINGULAR: there are none.
  Err computeSectionParameters(Arr<double>* params) const;

 private:
  // The side faces between two sections where faces end.
  struct Row {
    int firstSection, lastSection;
    int firstFace;
    bool isOpen;  // else the last face meets the first one
  };

  Err connectSections(int span, crs::Set<VertexPair> const& pairs);
  Err collectFaceDetails();
  Err collectRow(Row const& row, Arr<int> const& facesBelow, Arr<int>* facesAbove);
  Err followCurves(VertexPair const& start, VertexPair const& end, MSSBFaceDetails* details, int* lastVertex) const;
  void reserveVertexIds();
  int reserveVertexId(int section, int vertex) const;
  Err computeDistance(int span, double* distance) const;

  OwnerArr<BlendSection>* m_pSections;
  int m_numSections;
  OwnerArr<CurveBlender> m_curveBlenders;  // from each section to the next
  Arr<bool> m_isRowBreak;                  // side faces end at that section
  int m_numFaces = 0;
  GeomGenerator* m_pGeomGenerator;
  Arr<Arr<int>> m_vertexIds;  // of each section
  OwnerArr<MSSBFaceDetails> m_faceDetails;
  bool m_isValid = false;
};
