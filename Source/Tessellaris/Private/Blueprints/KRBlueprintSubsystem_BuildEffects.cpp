// The build effects of placed blueprints. The announcement of an effect and its buildings arrive on a machine in any order.

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "Factory/KRBuildEffectActor.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "GameFramework/Pawn.h"

/** How long an effect waits for its buildings, in seconds. A player who is far away never receives some of them. */
static constexpr float MaxBlueprintEffectWait = 5.f;

// Finds the entry of an effect wherever it is: among the announced ones first, then among those
// whose buildings came before the announcement. If neither has it, a temporary entry is made that
// holds only the ID. The reference points into an array and is good only until that array changes,
// so callers use it at once.
FBlueprintBuildEffectData& AKRBlueprintSubsystem::FindOrAddBuildEffect( int32 id )
{
	for( TArray<FBlueprintBuildEffectData>* const Effects : { &mPendingBlueprintBuildEffects, &mTemporaryBuildEffectData } )
	{
		if( FBlueprintBuildEffectData* const Effect = Effects->FindByPredicate(
				[ id ]( const FBlueprintBuildEffectData& effect ) { return effect.ID == id; } ) )
		{
			return *Effect;
		}
	}
	FBlueprintBuildEffectData& Effect = mTemporaryBuildEffectData.AddDefaulted_GetRef();
	Effect.ID = id;
	return Effect;
}

void AKRBlueprintSubsystem::NotifyBuildableWithBlueprintBuildIDSet( AKRBuildable* buildable, int32 id )
{
	// A building can be reported more than once, for example by its own notification and by
	// FindBuildingsThatAwaitEffects. A double entry would make the effect look complete too early.
	FindOrAddBuildEffect( id ).Buildables.AddUnique( buildable );
}

void AKRBlueprintSubsystem::FindBuildingsThatAwaitEffects()
{
	for( TActorIterator<AKRBuildable> It( GetWorld() ); It; ++It )
	{
		// INDEX_NONE marks a building that belongs to no effect. Buildings that have not begun
		// play are passed over here.
		if( It->mIsMultiSpawnedBuildable && It->HasActorBegunPlay() && It->mBlueprintBuildEffectID != INDEX_NONE )
		{
			NotifyBuildableWithBlueprintBuildIDSet( *It, It->mBlueprintBuildEffectID );
		}
	}
}

void AKRBlueprintSubsystem::NotifyRuntimeInstanceWithBlueprintBuildIDSet(
	int32 id, int32 runtimeDataIndex, TSubclassOf<AKRBuildable> buildableClass, UAbstractInstanceDataObject* instanceData )
{
	// Unlike buildings, these entries are not checked for duplicates, and each counts towards the
	// expected number. So an instance must be reported only once.
	FLightweightBuildEffectData& Data = FindOrAddBuildEffect( id ).LightweightData.AddDefaulted_GetRef();
	Data.RuntimeDataIndex = runtimeDataIndex;
	Data.BuildableClass = buildableClass;
	Data.AbstractInstanceData = instanceData;
}

void AKRBlueprintSubsystem::Multicast_AddBlueprintBuildEffectData_Implementation( const FBlueprintBuildEffectData& buildeffectData )
{
	// The reference stays valid below, because entries are removed only from the other array.
	FBlueprintBuildEffectData& Effect = mPendingBlueprintBuildEffects.Add_GetRef( buildeffectData );
	mTemporaryBuildEffectData.RemoveAll(
		[ &Effect ]( FBlueprintBuildEffectData& arrived )
		{
			if( arrived.ID != Effect.ID )
			{
				return false;
			}
			// Hands early arrivals to the announced effect. If effect 7 expects 3 buildings and 2
			// came early, both move over here, and the third finds the announced entry through
			// FindOrAddBuildEffect. The time that the temporary entry has waited is not carried
			// over.
			Effect.Buildables.Append( arrived.Buildables );
			Effect.LightweightData.Append( arrived.LightweightData );
			return true;
		} );
}

void AKRBlueprintSubsystem::StartBuildEffects( float deltaSeconds )
{
	// Starting an effect may build and destroy, so the finished entries are taken out first.
	TArray<FBlueprintBuildEffectData> ReadyEffects;
	for( TArray<FBlueprintBuildEffectData>* const Effects : { &mPendingBlueprintBuildEffects, &mTemporaryBuildEffectData } )
	{
		const bool IsAnnounced = Effects == &mPendingBlueprintBuildEffects;
		Effects->RemoveAll(
			[ & ]( FBlueprintBuildEffectData& effect )
			{
				effect.SecondsWaited += deltaSeconds;
				// Actors and lightweight instances count together: 2 buildings and 1 instance
				// complete an effect that expects 3. A temporary entry has no announced number to
				// compare with, so only the time limit releases it.
				const bool IsComplete = IsAnnounced && effect.Buildables.Num() + effect.LightweightData.Num() >= effect.NumBuildables;
				if( !IsComplete && effect.SecondsWaited < MaxBlueprintEffectWait )
				{
					return false;
				}
				ReadyEffects.Add( effect );
				return true;
			} );
	}
	for( const FBlueprintBuildEffectData& Effect : ReadyEffects )
	{
		StartBuildEffect( Effect );
	}
}

void AKRBlueprintSubsystem::StartBuildEffect( const FBlueprintBuildEffectData& effect )
{
	FActorSpawnParameters Parameters;
	// The instigator is held weakly, so this is null if the pawn is gone by now.
	Parameters.Owner = effect.Instigator.Get();
	Parameters.Instigator = effect.Instigator.Get();
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	Parameters.bNoFail = true;
	AKRBuildEffectActor* const EffectActor = mDefaultBuildEffectActor
		? GetWorld()->SpawnActor<AKRBuildEffectActor>( mDefaultBuildEffectActor, effect.Transform, Parameters )
		: nullptr;
	if( EffectActor )
	{
		EffectActor->SetIsBlueprint( true );
	}

	for( AKRBuildable* const Buildable : effect.Buildables )
	{
		// Buildings can be destroyed while the effect waits for the others.
		if( IsValid( Buildable ) )
		{
			// Without an effect actor there is nobody to show the building later.
			EffectActor ? void( Buildable->HandleBlueprintSpawnedBuildEffect( EffectActor ) ) : Buildable->OnBuildEffectActorFinished();
		}
	}
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	for( const FLightweightBuildEffectData& Entry : effect.LightweightData )
	{
		// The instance is looked up only now, by class and index, since it may have disappeared
		// during the wait. In that case the entry is skipped.
		FRuntimeBuildableInstanceData* const Lightweight = Lightweights ? Lightweights->FindValidLightweight( Entry.BuildableClass, Entry.RuntimeDataIndex )
																		: nullptr;
		if( Lightweight && EffectActor )
		{
			EffectActor->AddAbstractDataEntry( Entry.BuildableClass, *Lightweight, Entry.AbstractInstanceData, Entry.RuntimeDataIndex );
		}
		else if( Lightweight )
		{
			// Without an effect actor the instance is shown at once, like the buildings above.
			Lightweight->ShowInstances();
		}
	}
}
