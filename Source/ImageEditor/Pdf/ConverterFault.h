#pragma once

namespace vx {

/// Why a PDF file was not converted, as far as the user can do something about it. The converter exits with it.
enum class ConverterFault
{
    None,
    Other, ///< A damaged file, for instance.
    NeedsPassword,
    CannotWrite ///< The folder is write-protected, or the disk is full.
};

} // namespace vx
