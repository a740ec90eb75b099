#pragma once

#include "Save/KRSaveErrors.h"

/**
 * One load: the reading of a save, of the saved state of a level, or of a blueprint. Create it on the stack before anything is read.
 *
 * The scope owns the static variables through which the readers share state: the redirects and switches of FObjectReferenceDisc, the collected errors of
 * FSaveErrors, and the save versions and the count of singletons of UKRSaveSession. Each load starts with empty ones. When a load begins while another one is
 * under way, in the same world or in another, the outer load gets its own state back as soon as the inner one ends.
 *
 * Game thread only.
 */
class TESSELLARIS_API FKRLoadScope
{
public:
	/** @param reader the save session or blueprint subsystem that reads. */
	explicit FKRLoadScope( const UObject& reader );
	~FKRLoadScope();
	FKRLoadScope( const FKRLoadScope& ) = delete;
	FKRLoadScope& operator=( const FKRLoadScope& ) = delete;

	/**
	 * Returns whether this load has found objects that it could not restore whole, because their level is missing or their data is damaged. Loads of the same
	 * reader that have ended within this one count as parts of it; those of other readers do not.
	 */
	bool HasLostObjects() const { return mHasLostObjects; }

	/** Notes that the load under way has lost objects. Does nothing outside of a load. */
	static void NoteLostObjects();

private:
	/** Exchanges the static variables with the values that this scope keeps. */
	void SwapState();

	const UObject& mReader;
	/** The load that this one interrupts; null if there is none. */
	FKRLoadScope* const mOuter;
	bool mHasLostObjects = false;

	// The state of the outer load while this one is under way.
	TMap<FString, FString> mRedirects;
	bool mForceUseRedirects = false;
	bool mSuppressResolveErrors = false;
	FErrors mErrors;
	FString mCurrentLevel;
	TMap<UObject*, int32> mObjectToSerailizedVersion;
	int32 mRedirectedSingletonCount = 0;
};
