/*
 * Gives each load its own redirects, errors and session state by swapping its members with the
 * statics on construction and again on destruction. Nested scopes must therefore end in reverse
 * order.
 */
#include "Save/KRLoadScope.h"

#include "Save/KRSaveSession.h"

/** The innermost load under way; null if there is none. */
static FKRLoadScope* CurrentLoad = nullptr;

FKRLoadScope::FKRLoadScope( const UObject& reader )
	: mReader( reader )
	, mOuter( CurrentLoad )
{
	check( IsInGameThread() );
	CurrentLoad = this;
	SwapState();
}

FKRLoadScope::~FKRLoadScope()
{
	SwapState();
	CurrentLoad = mOuter;
	// A loss is passed on to all outer loads of the same reader, not just to the next one.
	for( FKRLoadScope* Load = mOuter; Load && mHasLostObjects; Load = Load->mOuter )
	{
		Load->mHasLostObjects |= &Load->mReader == &mReader;
	}
}

void FKRLoadScope::NoteLostObjects()
{
	if( CurrentLoad )
	{
		CurrentLoad->mHasLostObjects = true;
	}
}

void FKRLoadScope::SwapState()
{
	Swap( mRedirects, FObjectReferenceDisc::Redirects );
	Swap( mForceUseRedirects, FObjectReferenceDisc::ForceUseRedirects );
	Swap( mSuppressResolveErrors, FObjectReferenceDisc::SuppressResolveErrors );
	Swap( mErrors, FSaveErrors::Errors );
	Swap( mCurrentLevel, FSaveErrors::CurrentLevel );
	Swap( mObjectToSerailizedVersion, UKRSaveSession::mObjectToSerailizedVersion );
	Swap( mRedirectedSingletonCount, UKRSaveSession::mRedirectedSingletonCount );
}
