#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"

/** Returns the name of an enumerator, without the name of its enumeration. */
template<class EnumType> FString GetEnumName( EnumType value ) { return StaticEnum<EnumType>()->GetNameStringByValue( static_cast<int64>( value ) ); }
