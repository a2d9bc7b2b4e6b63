#pragma once

#include <string>
#include <vector>

namespace vx::training {

struct Face
{
    std::string file;
    bool serifs;
    bool italic;
    bool heldOut; ///< never learned from: it shows how well unknown print is read
    int weight;   ///< how often it is painted
};

const std::vector<Face>& TextFaces();

} // namespace vx::training
