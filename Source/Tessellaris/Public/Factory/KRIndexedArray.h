#pragma once

#include "CoreMinimal.h"

/** An array of distinct elements that finds and removes an element in constant time. Removing moves the last element into the hole. */
template<class ElementType> class TKRIndexedArray
{
public:
	/** Appends the element. Returns false if it is in the array already. */
	bool Add( ElementType element )
	{
		if( Contains( element ) )
		{
			return false;
		}
		mIndices.Add( element, mElements.Add( element ) );
		return true;
	}

	/** Removes the element. Returns the index that it had, or INDEX_NONE if it was not in the array. */
	int32 RemoveSwap( ElementType element )
	{
		int32 Index = INDEX_NONE;
		if( mIndices.RemoveAndCopyValue( element, Index ) )
		{
			mElements.RemoveAtSwap( Index );
			if( Index < mElements.Num() )
			{
				mIndices[ mElements[ Index ] ] = Index;
			}
		}
		return Index;
	}

	/** Returns the element's index, or INDEX_NONE. */
	int32 Find( ElementType element ) const
	{
		const int32* const Index = mIndices.Find( element );
		return Index ? *Index : INDEX_NONE;
	}

	bool Contains( ElementType element ) const { return mIndices.Contains( element ); }
	int32 Num() const { return mElements.Num(); }
	ElementType operator[]( int32 index ) const { return mElements[ index ]; }
	const TArray<ElementType>& GetElements() const { return mElements; }

	auto begin() const { return mElements.begin(); }
	auto end() const { return mElements.end(); }

private:
	TArray<ElementType> mElements;
	TMap<ElementType, int32> mIndices;
};
