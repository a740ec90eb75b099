/*
 * Declares the function wrappers, so headers can name them without their definitions.
 */
#pragma once

template<typename FuncType> class TFunction;
template<typename FuncType> class TUniqueFunction;
template<typename FuncType> class TFunctionRef;
