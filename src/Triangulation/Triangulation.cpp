/*
 * Holds the caller's points and an optional box for perturbation, and gives derived triangulations
 * their shared helpers.
 */
#include "Triangulation/Triangulation.h"

#include "basalt/Planar.h"

Triangulation::Triangulation(Arr<double[2]>& points, Envelope const* envForPerturbation) : m_pPoints(&points) {
  if (envForPerturbation) m_envForPerturbation = *envForPerturbation;
}

Triangulation::~Triangulation() = default;

Err Triangulation::findDuplicateVertexIndices(crs::Set<int>& duplicates) const {
  duplicates.clear();
  Arr<Arr<int>> groups;
  if (findDuplicate2DPoints(*m_pPoints, nullptr, &groups)) return ERR_FAILURE;
  for (Arr<int> const& group : groups) duplicates.insert(group.begin(), group.end());
  return ERR_SUCCESS;
}

Err Triangulation::findPerturbationCorners(double corners[2][2]) const {
  Envelope envelope = m_envForPerturbation;
  // The box of the points goes into a copy, so the member stays unset and a later call measures
  // the points afresh.
  if (!envelope.isSet()) envelope.updateEnvelopeForPnts(*m_pPoints);
  return envelope.getCorners(corners);
}

// The running count picks the row, so it must be below the array's size.
void Triangulation::setTriangle(Arr<int[3]>& triangles, int a, int b, int c) {
  int(&row)[3] = triangles[m_numTriangles++];
  row[0] = a;
  row[1] = b;
  row[2] = c;
}
