// Faces, edges and curves in words, with their histories.
//
// The generator may be null where a function says so; then the histories are left out. checkRegistration: tells whether the
// history leads back to the node.
#pragma once

class ADumpContext;
class CurveLoop;
class Edge;
class EdgeLoop;
class Face;
class GCurve;
class GeomGenerator;
class Geometry;

void dumpFaceHist(ADumpContext& context, Face const* face, GeomGenerator const* generator, bool checkRegistration);
void dumpEdgeHist(ADumpContext& context, Edge const* edge, GeomGenerator const* generator, bool checkRegistration);
// Without a curve: all curve histories of the generator.
void dumpCurveHist(ADumpContext& context, GCurve const* curve, GeomGenerator const* generator, bool checkRegistration);

// The generator may be null, and so may the face, along whose loop the ends are given.
void dumpEdgeInfo(ADumpContext& context, Edge const* edge, GeomGenerator const* generator, bool withTag,
                  bool checkRegistration, bool withEnds, Face const* face, double tolerance);
// Either a face or a loop, the other one null. The generator may be null.
void dumpFaceOrLoopEdges(ADumpContext& context, Face const* face, EdgeLoop const* loop, bool withEnds,
                         GeomGenerator const* generator);
// The generator may be null. fromLowestTag: a closed loop starts at its curve with the lowest tag.
void dumpCurveLoop(ADumpContext& context, CurveLoop const* loop, GeomGenerator const* generator, bool fromLowestTag);
void dumpGeometryEdges(ADumpContext& context, Geometry const* geometry, bool sortFaces, bool withFaceTagsAndEdges,
                       bool withHistory);
