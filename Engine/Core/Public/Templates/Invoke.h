/*
 * Gives functions, function objects and member pointers one calling syntax. Overload resolution
 * picks the first form if the callable accepts the arguments directly, and the second for member
 * pointers.
 */
#pragma once

#include "Templates/UnrealTemplate.h"

template<typename FuncType, typename... ArgTypes>
FORCEINLINE decltype(auto) Invoke(FuncType&& Func, ArgTypes&&... Args)
	requires requires { Forward<FuncType>(Func)(Forward<ArgTypes>(Args)...); }
{
	return Forward<FuncType>(Func)(Forward<ArgTypes>(Args)...);
}

/** Applies a pointer to a member to an object, a pointer or a smart pointer. */
template<typename MemberType, typename ObjType, typename TargetType, typename... ArgTypes>
FORCEINLINE decltype(auto) Invoke(MemberType ObjType::* Member, TargetType&& Target, ArgTypes&&... Args)
{
	auto& Object = [&]() -> auto&
	{
		if constexpr (std::is_base_of_v<ObjType, std::remove_cvref_t<TargetType>>)
			return Target;
		else
			return *Target;
	}();
	/* A data member takes no arguments, so Args go unused there. The parentheses around its result
	   matter: with decltype(auto) they yield a reference to the member, not a copy. */
	if constexpr (std::is_function_v<MemberType>)
		return (Object.*Member)(Forward<ArgTypes>(Args)...);
	else
		return (Object.*Member);
}
