// Finds the nodes of a representation again in its copy.
#pragma once

#include "VHLR/quadtree/objects/GInstanceVHLR.h"

// Numbers from 1: of a group among the groups, at each level; last, that of the node among the geometries and instances.
using NodePath = Arr<int>;
using NodePathMap = crs::Map<GNode const*, NodePath>;

// The first path found for a node stays.
void collectNodePaths(GGroup const* group, NodePathMap* paths, NodePath* current);
void collectSymbolNodePaths(GInstanceVHLR const& record, NodePathMap& paths);

// From that level of the path on. False: the node there is none of the kind, and nothing has changed.
// The new instance is taken, and may be null: then the old one is only hidden. keepOld: it stands beside the hidden old one.
bool replaceInstanceAtPath(GGroup* root, GInstance* newNode, NodePath const& path, int level, bool keepOld);
// Moves the contents of the geometry in front of those of the one at the path.
bool mergeGeometryAtPath(GGroup* root, Geometry* geom, NodePath const& path, int level);

// Moves the work geometries and the output group of the record into the copy.
void applyWorkGeometriesToCopy(GInstanceVHLR& record, GRep* copy, NodePathMap const& paths);
// The same for a top-level record; puts the output instance of a nested one into the copy of its parent.
void applyResultsToCopy(GInstanceVHLR& record, NodePathMap const& paths);
