// Undirected graphs whose nodes are keys of any kind.
//
// A graph maps each node to its neighbours: a set of keys, or a map from keys to a record that both ends of an edge
// share.
#pragma once

#include <type_traits>

#include "basalt/Containers.h"
#include "basalt/diagnostics/Reports.h"

namespace GraphUtil {

template <class Neighbours>
constexpr bool HAS_RECORDS = requires {
  typename Neighbours::mapped_type;
};

// Missing nodes are added. Gives b's place among the neighbours of a, and whether the edge is new. The record of a new
// edge is value-initialised.
template <class Graph, class Key>
auto addEdge(Graph& graph, Key const& a, Key const& b) {
  auto& neighbours = graph[a];
  using Neighbours = std::remove_reference_t<decltype(neighbours)>;
  if constexpr (HAS_RECORDS<Neighbours>) {
    auto const result = neighbours.try_emplace(b);
    if (!result.second) return result;
    using Record = std::remove_reference_t<decltype(*result.first->second)>;
    result.first->second = typename Neighbours::mapped_type(new Record());
    graph[b][a] = result.first->second;
    return result;
  } else {
    auto const result = neighbours.insert(b);
    graph[b].insert(a);
    return result;
  }
}

// Takes the graph apart into paths, which are appended. Each starts at a node with the fewest neighbours, so that open
// paths come first, and goes on to the lowest neighbour until there is none; a closed one ends with its start.
template <class Key, class Neighbours>
void extractChains(crs::Map<Key, Neighbours>& graph, Arr<Arr<Key>>& chains) {
  crs::Set<std::pair<std::size_t, Key>> byDegree;
  for (auto const& [node, neighbours] : graph)
    if (!neighbours.empty()) byDegree.emplace(neighbours.size(), node);

  auto const removeNeighbour = [&](Key const& node, Key const& neighbour) {
    auto const place = graph.find(node);
    if (place == graph.end()) return;
    auto entry = byDegree.extract({place->second.size(), node});
    place->second.erase(neighbour);
    if (place->second.empty()) {
      graph.erase(place);
    } else {
      entry.value().first = place->second.size();
      byDegree.insert(std::move(entry));
    }
  };
  auto const getLowest = [](Neighbours const& neighbours) {
    if constexpr (HAS_RECORDS<Neighbours>) {
      return neighbours.begin()->first;
    } else {
      return *neighbours.begin();
    }
  };

  while (!byDegree.empty()) {
    auto node = graph.find(byDegree.begin()->second);
    Arr<Key>& chain = chains.extend();
    chain.append(node->first);
    while (node != graph.end()) {
      Key const from = node->first, to = getLowest(node->second);
      removeNeighbour(from, to);
      removeNeighbour(to, from);
      chain.append(to);
      node = graph.find(to);
      if (node == graph.end() && from == to)
        dbgWarnFormatted(__FILE_NAME__, __LINE__, "GraphUtil", 8, "Node not found");
    }
  }
}

}
