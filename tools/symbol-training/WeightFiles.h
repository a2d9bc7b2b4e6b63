/*
 * Finds a network by its name and moves arrays of values to and from files as bare bytes, with no
 * header or count, so the reader has to know the type and the file's size gives the number.
 */
#pragma once

#include "Recognition/neural/LearnedNet.h"

#include <fstream>
#include <stdexcept>

/// The files of trained values. Whatever fails throws a message for the user.
namespace vx::training {

inline trevakin::NetId NetByName(const std::string& name)
{
    // Collects the names passed over, so that the message can list them all when none fits.
    std::string known;
    for (int id = 0; id < trevakin::NetCount; ++id) {
        if (name == trevakin::LearnedNet(trevakin::NetId(id)).Name())
            return trevakin::NetId(id);
        known += std::string(" ") + trevakin::LearnedNet(trevakin::NetId(id)).Name();
    }
    throw std::runtime_error("there is no network " + name + "; there are" + known);
}

inline std::string PathOf(const std::string& folder, const std::string& name)
{
    return folder + "/" + name + ".weights";
}

inline void Write(const std::string& path, const void* data, std::size_t size)
{
    std::ofstream file(path, std::ios::binary);
    file.write(static_cast<const char*>(data), std::streamsize(size));
    // A failed opening or write leaves the stream in a failed state, so this one test covers them
    // all.
    if (!file.flush())
        throw std::runtime_error("cannot write " + path);
}

template <class Value>
std::vector<Value> Read(const std::string& path)
{
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    if (!file)
        throw std::runtime_error("cannot read " + path);
    // The file was opened at its end, so the position is its size.
    std::vector<Value> values(std::size_t(file.tellg()) / sizeof(Value));
    file.seekg(0);
    file.read(reinterpret_cast<char*>(values.data()), std::streamsize(values.size() * sizeof(Value)));
    return values;
}

inline std::vector<float> ReadNet(const std::string& folder, trevakin::NetId id)
{
    return Read<float>(PathOf(folder, trevakin::LearnedNet(id).Name()));
}

} // namespace vx::training
