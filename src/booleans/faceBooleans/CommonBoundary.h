// Where the boundaries of two faces coincide.
//
// Parameters of edges run from 0 to 1 in stored order. Nothing found is a success with empty outputs. Outputs that are
// pointers to values may be null. Tolerances below 1e-9 count as that.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Edge;
class Face;

// Whether the edge lies on some edge of the face, and where the first such stretch starts and ends.
Err edgeOverlapsFace(Edge const* edge, Face const* face, double tol, bool* overlaps, double* t0, double* t1);

// The stretch of the first face's boundary through the point that lies on the boundary of the second: from the parameter on
// the start edge along the loop to that on the end edge.
Err findOverlapAtPoint(double const* pnt, Face const* face1, Face const* face2, double tol, Edge** startEdge,
                       double* startParam, Edge** endEdge, double* endParam);
// The same as curves.
Err getCommonBndyAtPoint(double const* pnt, Face const* face1, Face const* face2, double tol, Owner<CurveLoop>* loop);
// Appends one such stretch, even if there are more.
Err getCommonBndy(Face const* face1, Face const* face2, double tol, OwnerArr<CurveLoop>* loops);

// The edges around one of them that have its graphics style, as far as they follow each other in the loop of the face.
Err getCurveLoopFromEdgeUsingGStyle(Face const* face, Edge const* edge, Owner<CurveLoop>* loop);
