#pragma once

#include "Templates/UnrealTemplate.h"

/** Compares with operator<. Without a type argument, it compares values of any type. */
template<typename T = void> struct TLess
{
	bool operator()(const T& A, const T& B) const { return A < B; }
};
template<> struct TLess<void>
{
	template<typename T, typename U> bool operator()(T&& A, U&& B) const { return Forward<T>(A) < Forward<U>(B); }
};

template<typename T = void> struct TGreater
{
	bool operator()(const T& A, const T& B) const { return B < A; }
};
template<> struct TGreater<void>
{
	template<typename T, typename U> bool operator()(T&& A, U&& B) const { return Forward<U>(B) < Forward<T>(A); }
};
