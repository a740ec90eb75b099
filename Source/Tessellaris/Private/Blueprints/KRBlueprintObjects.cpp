/*
 * Rebuilds the objects of a blueprint from two byte streams: the table of contents creates them,
 * and the data stream then fills in their values. Continue does both within a budget and picks up
 * where the last call stopped, so CreateSome can be repeated in later frames until IsComplete.
 * Reveal and then ReplicateSome undo the withholding. Damage in either stream destroys the actors
 * created so far.
 */
#include "Blueprints/KRBlueprintObjects.h"

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "Misc/ScopeExit.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRLoadScope.h"
#include "Save/KRSaveSystem.h"

namespace
{
	constexpr int32 MaxBuildingsPerFrame = 100;
	/** How many of the other steps are taken in a frame. */
	constexpr int32 MaxStepsPerFrame = 1000;

	FMemoryReader MakeBlueprintReader( const TArray<uint8>& bytes, int32 saveVersion )
	{
		FMemoryReader Reader( bytes );
		// The version has to be set before the first read, as serialization code may choose its
		// format by it.
		Reader.SetCustomVersion( FSaveCustomVersion::GUID, saveVersion, TEXT( "SaveVersion" ) );
		Reader.ArIsSaveGame = true;
		return Reader;
	}
}

FKRBlueprintObjects::FKRBlueprintObjects( const AKRBlueprintSubsystem& subsystem, const FBlueprintSaveData& blueprint, UWorld& world,
	const FTransform& transform, AKRBuildableBlueprintDesigner* designer, TArray<UClass*> ignoredClasses )
	: mSubsystem( subsystem )
	, mWorld( world )
	, mTOCReader( MakeBlueprintReader( blueprint.TOCBytes, blueprint.Header.SaveVersion ) )
	, mDataReader( MakeBlueprintReader( blueprint.DataBytes, blueprint.Header.SaveVersion ) )
	, mTOC( mTOCReader, &world, transform )
	, mData( mDataReader, &world )
{
	// Both settings must be in place before the first object is read from the table of contents,
	// which happens in Continue.
	mTOC.mDesigner = designer;
	mTOC.mIgnoredClasses = MoveTemp( ignoredClasses );
	int32 NumRecords = 0;
	// Each stream starts with its own count. The smaller one is used, so with 12 entries and 10
	// records, 10 objects are created.
	mTOC << mNumObjects;
	mData << NumRecords;
	mNumObjects = FMath::Min( mNumObjects, NumRecords );
}

void FKRBlueprintObjects::CreateSome()
{
	mTOC.mWithholdsActors = true;
	Continue( MaxBuildingsPerFrame, MaxStepsPerFrame );
}

void FKRBlueprintObjects::Continue( int32 maxBuildings, int32 maxSteps )
{
	const FKRLoadScope Load( mSubsystem );
	FObjectReferenceDisc::ForceUseRedirects = true;
	FObjectReferenceDisc::SuppressResolveErrors = true; // Nothing exists before it is created here.
	// The swap also parks whatever the static variable held, so loads that take turns over several
	// frames do not mix their redirects.
	Swap( mRedirects, FObjectReferenceDisc::Redirects );
	const FString LevelOfOriginals = mSubsystem.GetWorld()->GetName();
	UKRSaveSystem::AddBlueprintMapRedirector( LevelOfOriginals, mWorld.GetName() );
	ON_SCOPE_EXIT
	{
		UKRSaveSystem::RemoveBlueprintMapRedirector( LevelOfOriginals );
		Swap( mRedirects, FObjectReferenceDisc::Redirects );
	};

	if( mWorld.bIsTearingDown && !IsComplete() )
	{
		mTOC.SetError(); // The missing actors cannot be spawned any more, and a part of the blueprint must not be saved.
	}
	// All objects exist before the first reference between them is read.
	while( mObjects.Num() < mNumObjects && maxBuildings > 0 && maxSteps > 0 && !IsDamaged() )
	{
		UObject* Object = nullptr;
		mTOC << Object;
		mObjects.Add( Object );
		--( Object && Object->IsA<AKRBuildable>() ? maxBuildings : maxSteps );
	}
	while( mObjects.Num() == mNumObjects && mNumRead < mNumObjects && maxSteps > 0 && !IsDamaged() )
	{
		// Null entries are passed on too, so that the position in the list stays in step with the
		// records in the stream.
		UObject* Object = mObjects[ mNumRead++ ];
		mData << Object;
		--maxSteps;
	}
	if( IsDamaged() )
	{
		for( UObject* const Object : mObjects )
		{
			if( AActor* const Actor = Cast<AActor>( Object ) )
			{
				Actor->Destroy();
			}
		}
		mObjects.Empty();
	}
}

void FKRBlueprintObjects::Reveal() const
{
	for( UObject* const Object : mObjects )
	{
		if( AActor* const Actor = Cast<AActor>( Object ); IsValid( Actor ) )
		{
			// The class default decides, so an actor whose class is hidden or without collision
			// stays that way.
			const AActor* const Default = GetDefault<AActor>( Actor->GetClass() );
			Actor->SetActorHiddenInGame( Default->IsHidden() );
			Actor->SetActorEnableCollision( Default->GetActorEnableCollision() );
		}
	}
}

bool FKRBlueprintObjects::ReplicateSome()
{
	// Position and budget are counted separately: entries that are skipped cost nothing. With 250
	// withheld actors the calls return true, true and false. Actors that were never withheld need
	// no change, so the first call passes over them and returns false.
	for( int32 NumActors = 0; mNumReplicated < mObjects.Num() && NumActors < MaxBuildingsPerFrame; ++mNumReplicated )
	{
		// An actor that has become a lightweight is gone.
		if( AActor* const Actor = Cast<AActor>( mObjects[ mNumReplicated ] ); IsValid( Actor ) && mTOC.mWithholdsActors )
		{
			Actor->SetReplicates( GetDefault<AActor>( Actor->GetClass() )->GetIsReplicated() );
			++NumActors;
		}
	}
	return mNumReplicated < mObjects.Num();
}

TArray<UObject*> FKRBlueprintObjects::GetObjects() const
{
	// Also drops actors destroyed since their creation, so an index here need not match the index
	// in the blueprint.
	return TArray<UObject*>( mObjects ).FilterByPredicate( []( const UObject* object ) { return IsValid( object ); } );
}
