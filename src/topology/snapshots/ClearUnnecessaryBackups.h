// What the backups of edges and of faces have in common.
#pragma once

#include "history/GeomTable.h"

// Drops the backups of nodes that are as they were, and those that the table can't lead to.
template <class Backups>
void clearUnnecessaryBackups(Backups& backups, GeomTable const& table) {
  std::erase_if(backups, [&](auto const& backup) {
    auto const& [tag, geometry] = backup;
    return tag < 0 || tag > table.getMaxId() || geometry.equalsNode(table.getGNode(tag));
  });
}
