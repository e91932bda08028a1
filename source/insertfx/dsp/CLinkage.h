/* Brackets for the declarations that C and C++ callers share. */
#pragma once

#ifdef __cplusplus
#define Y47_BEGIN_C                                                                                                    \
    extern "C"                                                                                                         \
    {
#define Y47_END_C }
#else
#define Y47_BEGIN_C
#define Y47_END_C
#endif
