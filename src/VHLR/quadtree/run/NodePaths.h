// Finds the nodes of a representation again in its copy.
#pragma once

#include "VHLR/quadtree/objects/GInstanceVHLR.h"

// Numbers from 1: of a group among the groups, at each level; last, that of the node among the geometries and instances.
using NodePath = Arr<int>;
using NodePathMap = crs::Map<GNode const*, NodePath>;

// The first path found for a node stays.
void collectNodePaths(GGroup const* group, NodePathMap* paths, NodePath* current);
void collectSymbolNodePaths(GInstanceVHLR const& record, NodePathMap& paths);

// Follows paths. Each group is looked through only once: while the finder lives, nodes may come to stand behind the others
// or in the places of others, but none may go.
class NodeFinder {
 public:
  // From that level of the path on. Null: none. parent: the group in which the node stands.
  GNode* find(GGroup* root, NodePath const& path, int level, GGroup** parent);

 private:
  struct Places {
    Arr<int> m_groups, m_others;
  };
  Places const& getPlaces(GGroup const& group);

  crs::Map<GGroup const*, Places> m_placesIn;
};

// False: the node at the path is none of the kind, and nothing has changed.
// The new instance is taken, and may be null: then the old one is only hidden. keepOld: it stands beside the hidden old one.
bool replaceInstanceAtPath(GGroup* root, GInstance* newNode, NodePath const& path, int level, bool keepOld,
                           NodeFinder& finder);
// Moves the contents of the geometry in front of those of the one at the path.
bool mergeGeometryAtPath(GGroup* root, Geometry* geom, NodePath const& path, int level, NodeFinder& finder);

// Moves the work geometries and the output group of the record into the copy.
void applyWorkGeometriesToCopy(GInstanceVHLR& record, GRep* copy, NodePathMap const& paths);
// The same for a top-level record; puts the output instance of a nested one into the copy of its parent.
void applyResultsToCopy(GInstanceVHLR& record, NodePathMap const& paths, NodeFinder& finder);
