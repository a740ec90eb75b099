#pragma once

#include "KRLogCategories.h"
#include "UObject/Class.h"

/** How loud the line is that tells of a missing class. */
enum class EMissingClass
{
	Quiet,
	Warns,
	Silent,
};

/** The default object of a descriptor or category class; null, and told in the log, for a class that is no T. */
template<class T, EMissingClass Level = EMissingClass::Quiet> const T* FindDescriptor( const UClass* inClass, const TCHAR* accessor )
{
	if( LIKELY( inClass && inClass->IsChildOf( T::StaticClass() ) ) )
	{
		return static_cast<const T*>( inClass->GetDefaultObject() );
	}
	if constexpr( Level == EMissingClass::Quiet )
	{
		UE_LOG( LogGame, VeryVerbose, TEXT( "%s: class was nullptr." ), accessor );
	}
	else if constexpr( Level == EMissingClass::Warns )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s: class was nullptr." ), accessor );
	}
	return nullptr;
}

/** One value of the default object, or the other one for a class that is no T. */
template<EMissingClass Level = EMissingClass::Quiet, class T, class V>
V ReadDescriptor( const UClass* inClass, V T::* member, const std::type_identity_t<V>& missing, const TCHAR* accessor )
{
	const T* const Descriptor = FindDescriptor<T, Level>( inClass, accessor );
	return Descriptor ? Descriptor->*member : V( missing );
}
