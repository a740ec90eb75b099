#pragma once

#include "Containers/Map.h"

#include <type_traits>

class UClass;

/** Asks a function about classes, and remembers what it has returned for each. For one thread. */
template<class FunctionType> class TPerClass
{
public:
	explicit TPerClass( FunctionType function )
		: mFunction( MoveTemp( function ) )
	{}

	auto operator()( const UClass* objectClass )
	{
		if( objectClass != mLastClass ) // Many objects of the same class often follow each other.
		{
			const FAnswer* const Known = mAnswers.Find( objectClass );
			mLastAnswer = Known ? *Known : mAnswers.Add( objectClass, mFunction( objectClass ) );
			mLastClass = objectClass;
		}
		return mLastAnswer;
	}

private:
	using FAnswer = std::invoke_result_t<FunctionType, const UClass*>;

	FunctionType mFunction;
	const UClass* mLastClass = nullptr;
	FAnswer mLastAnswer{};
	TMap<const UClass*, FAnswer> mAnswers;
};
