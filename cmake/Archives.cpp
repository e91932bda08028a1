// {fmt}, compiled once from its headers, since Debian has it only as a shared library.
#include <fmt/format-inl.h>

#include <cstdio>

FMT_BEGIN_NAMESPACE
namespace detail
{
template dragonbox::decimal_fp<float> dragonbox::to_decimal (float) noexcept;
template dragonbox::decimal_fp<double> dragonbox::to_decimal (double) noexcept;
template thousands_sep_result<char> thousands_sep_impl (locale_ref);
template char decimal_point_impl (locale_ref);
template locale_ref::locale_ref (const std::locale&);
template std::locale locale_ref::get<std::locale>() const;
} // namespace detail
FMT_END_NAMESPACE

/** What libjpeg takes for stderr; see Archives.cmake. */
extern "C" std::FILE* libjpegErrors;
std::FILE* libjpegErrors = stderr;
