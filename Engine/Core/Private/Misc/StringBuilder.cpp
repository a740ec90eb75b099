/*
 * Moves the text of a string builder to the heap when it needs more room, and appends names
 * together with their number suffix.
 */
#include "Misc/StringBuilder.h"

#include "HAL/UnrealMemory.h"

template<typename CharType> TStringBuilderBase<CharType>::~TStringBuilderBase()
{
	if (Base != Fixed)
	{
		FMemory::Free(Base);
	}
}

template<typename CharType> void TStringBuilderBase<CharType>::Grow(int32 Extra)
{
	const int32 Length = Len();
	// Twice the needed length, plus one slot that Limit leaves out. With 10 characters and 5 extra
	// this allocates 31 slots, and Limit points at the last one.
	const SIZE_T Capacity = (static_cast<SIZE_T>(Length) + Extra) * 2 + 1;
	CharType* New = static_cast<CharType*>(FMemory::Malloc(Capacity * sizeof(CharType)));
	__builtin_memcpy(New, Base, Length * sizeof(CharType));
	if (Base != Fixed)
	{
		FMemory::Free(Base);
	}
	Base = New;
	End = New + Length;
	Limit = New + Capacity - 1;
}

template class TStringBuilderBase<TCHAR>;
template class TStringBuilderBase<ANSICHAR>;

FStringBuilderBase& operator<<(FStringBuilderBase& Builder, const FName& Name)
{
	Builder.Append(Name.GetPlainNameView());
	if (Name.GetNumber() != NAME_NO_NUMBER_INTERNAL)
	{
		Builder << u'_' << NAME_INTERNAL_TO_EXTERNAL(Name.GetNumber());
	}
	return Builder;
}
