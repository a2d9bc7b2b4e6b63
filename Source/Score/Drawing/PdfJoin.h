#pragma once

#include <QByteArray>

#include <vector>

namespace vx {

/// Joins PDF files that Qt has written into one with all their pages, in order. Title and creator are those of the
/// first.
QByteArray JoinPdfs(const std::vector<QByteArray>& pdfs);

} // namespace vx
