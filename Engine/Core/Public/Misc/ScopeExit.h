/*
 * Stores a callable in a guard whose destructor calls it, on early returns too.
 */
#pragma once

#include "Templates/UnrealTemplate.h"

namespace ScopeExitSupport
{
	template<typename FuncType> class TScopeGuard : private FNoncopyable
	{
	public:
		explicit TScopeGuard(FuncType&& InFunc)
			: Func(MoveTemp(InFunc))
		{}
		~TScopeGuard() { Func(); }

	private:
		FuncType Func;
	};

	struct FScopeGuardSyntaxSupport
	{
		// Lets the macro end in a lambda head, so the block becomes its body. The guard is
		// returned without a copy, so Func runs once.
		template<typename FuncType> TScopeGuard<FuncType> operator+(FuncType&& InFunc) { return TScopeGuard<FuncType>(Forward<FuncType>(InFunc)); }
	};
}

// Runs the following block at the end of the scope.
#define ON_SCOPE_EXIT const auto UE_JOIN(ScopeGuard_, __LINE__) = ::ScopeExitSupport::FScopeGuardSyntaxSupport() + [&]()
