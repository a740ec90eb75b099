/*
 * Holds buildables as plain data with instances in place of actors, in one array per buildable
 * class. Class and array index together identify a lightweight in the handle metadata, the
 * replication proxies and the records of temporaries. Adding creates the instances first, then
 * stores the data, enters it in the grid, tells the proxies and starts the build effect. Removing
 * takes these away again but leaves a reset entry, so that the other indices stay put. Tick
 * continues recoloring, applies changes that waited for their lightweight, updates the converters
 * and culls stale temporaries.
 */
#include "Factory/KRLightweightBuildableSubsystem.h"

#include "AbstractInstanceManager.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Factory/KRLightweightBuildableOptions.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "Factory/KRMaterialEffect_Build.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KRBackgroundThread.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLightweightBuildableSubsystem )

// Limits how many valid lightweights RefreshSomeCustomizations recolors in one frame, so that a
// change to all of them is spread over several frames.
static constexpr int32 LightweightRecolorsPerFrame = 501;

AKRLightweightBuildableSubsystem::AKRLightweightBuildableSubsystem()
{
	bReplicates = false;
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.TickGroup = TG_PrePhysics;
}

AKRLightweightBuildableSubsystem* AKRLightweightBuildableSubsystem::Get( UWorld* world )
{
	return AKRWorldSettings::FindSubsystem( world, &AKRWorldSettings::mLightweightBuildableSubsystem );
}

AKRLightweightBuildableSubsystem* AKRLightweightBuildableSubsystem::Get( const UObject* worldContext )
{
	return AKRWorldSettings::FindSubsystem( worldContext, &AKRWorldSettings::mLightweightBuildableSubsystem );
}

void AKRLightweightBuildableSubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );

	// Read once, so that the whole frame uses the same settings.
	const FLightweightBuildableOptions Options = FLightweightBuildableOptions::Read();
	if( !Options.AllowManagement )
	{
		return;
	}

	RefreshSomeCustomizations();
	if( mCachedLocalRepProxy )
	{
		// A waiting removal or customization is tried again each frame, since its lightweight may
		// have been added by now.
		mCachedLocalRepProxy->ApplyDeferredChanges();
	}
	ApplyPendingBlueprintProxyRegistrations();

	mTimeSinceLastStaleTemporaryCulling += deltaSeconds;
	// With a limit of 1 second and frames of 0.4 seconds, the sums are 0.4, 0.8 and 1.2, so the
	// third frame culls and counting restarts from 0. With the pool in use the limit is 0 and each
	// frame culls.
	const bool IsCullFrame = mTimeSinceLastStaleTemporaryCulling >= Options.SecondsBetweenCulls;
	if( IsCullFrame )
	{
		mTimeSinceLastStaleTemporaryCulling = 0.f;
		mRefreshedTemporaries.Reset();
	}
	UpdateConverters( Options, IsCullFrame );
	if( IsCullFrame )
	{
		RemoveStaleTemporaryBuildables( Options.MaxDeletionsPerCull );
	}
}

// --- Adding ---

int32 AKRLightweightBuildableSubsystem::AddFromBuildable( AKRBuildable* buildable, AActor* instigator, AKRBlueprintProxy* blueprintProxy )
{
	if( !buildable )
	{
		return INDEX_NONE;
	}
	FRuntimeBuildableInstanceData Lightweight;
	Lightweight.Transform = buildable->GetActorTransform();
	Lightweight.CustomizationData = buildable->GetCustomizationData_Native();
	Lightweight.BuiltWithRecipe = buildable->GetBuiltWithRecipe();
	Lightweight.BlueprintProxy = blueprintProxy;
	ResolveCustomization( Lightweight.CustomizationData );

	const uint16 ConstructID = buildable->GetNetConstructionID().Client_ID;
	// The index passed here is a placeholder, which AddFromBuildableInstanceData replaces because
	// the data does not come from a save.
	return AddFromBuildableInstanceData( buildable->GetClass(), Lightweight, false, INDEX_NONE, ConstructID, instigator, buildable->mBlueprintBuildEffectID );
}

int32 AKRLightweightBuildableSubsystem::AddFromBuildableInstanceData( TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& lightweight,
	bool fromSave, int32 index, uint16 constructID, AActor* instigator, int32 blueprintBuildEffectIndex )
{
	if( !fromSave )
	{
		const TArray<FRuntimeBuildableInstanceData>* const Lightweights = mRuntimeInstanceData.Find( buildableClass );
		// A new lightweight goes after the last entry, and removal does not shorten the array.
		// With three entries of which index 1 was removed, the next one gets 3 and not 1, so a
		// late message about index 1 cannot hit a new lightweight.
		index = Lightweights ? Lightweights->Num() : 0;
	}
	// Without a recipe no instances are created, and without instances nothing is stored, so the
	// index remains free for the next attempt. The caller gets INDEX_NONE.
	if( !lightweight.HasRecipe() || !CreateInstances( buildableClass, lightweight, index, StartsHidden( instigator, blueprintBuildEffectIndex ) ) )
	{
		return INDEX_NONE;
	}
	// For saved data the caller supplies the index. Its lightweight has now received the handles
	// through the reference, and storing, grid, replication and build effect are skipped.
	if( fromSave )
	{
		return index;
	}

	// The copy is made after CreateInstances, so it already contains the handles. Stored points
	// into the array and must not be kept once the array may grow.
	FRuntimeBuildableInstanceData& Stored = mRuntimeInstanceData.FindOrAdd( buildableClass ).Add_GetRef( lightweight );
	AddToGrid( buildableClass, Stored, index );
	for( AKRLightweightBuildableRepProxy* const Proxy : mAllLightweightReplicationProxies )
	{
		Proxy->AddConstructedRuntimeDataForIndex( buildableClass, Stored, index, constructID, instigator, blueprintBuildEffectIndex );
	}
	StartBuildEffect( buildableClass, Stored, index, instigator, blueprintBuildEffectIndex );
	return index;
}

UAbstractInstanceDataObject* AKRLightweightBuildableSubsystem::FindInstanceData( TSubclassOf<AKRBuildable> buildableClass )
{
	if( const TObjectPtr<UAbstractInstanceDataObject>* const Cached = mBuildableToCachedAbstractInstanceData.Find( buildableClass ) )
	{
		return *Cached;
	}
	UAbstractInstanceDataObject* const InstanceData = buildableClass ? buildableClass.GetDefaultObject()->mInstanceDataCDO.Get() : nullptr;
	// A class without instance data is not cached, so it is looked up again next time.
	if( InstanceData )
	{
		mBuildableToCachedAbstractInstanceData.Add( buildableClass, InstanceData );
	}
	return InstanceData;
}

bool AKRLightweightBuildableSubsystem::CreateInstances(
	TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& lightweight, int32 index, bool hidden )
{
	// Success is judged below by whether there are handles, so old ones must not remain.
	lightweight.InstanceHandles.Reset();
	if( const UAbstractInstanceDataObject* const InstanceData = FindInstanceData( buildableClass ) )
	{
		lightweight.InstanceHandles.Reserve( InstanceData->GetInstanceData().Num() );
		AAbstractInstanceManager::SetInstancedStatic( this, lightweight.Transform, InstanceData, lightweight.InstanceHandles, hidden );
	}
	if( lightweight.InstanceHandles.IsEmpty() )
	{
		return false;
	}

	// All handles of the lightweight share one metadata object. ResolveLightweightInstance finds
	// class and index through it, so the index must be final before the instances are created.
	const TSharedPtr<FLightweightBuildableInstanceHandleMetadata> Metadata = MakeShared<FLightweightBuildableInstanceHandleMetadata>();
	Metadata->BuildableClass = buildableClass;
	Metadata->RuntimeIndex = index;
	for( FInstanceHandle* const Handle : lightweight.InstanceHandles )
	{
		Handle->SetInstanceMetadata( Metadata );
	}
	ApplyCustomization( lightweight );
	FKRBackgroundThread::OnGroundChanged( GetWorld(), buildableClass, lightweight.Transform.GetLocation(), false );
	return true;
}

// --- Removing ---

void AKRLightweightBuildableSubsystem::RemoveByInstanceIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	// An unknown class, an index out of range or a lightweight that is already removed is ignored,
	// so a second removal does nothing.
	if( !FindValidLightweight( buildableClass, index ) )
	{
		return;
	}
	RemoveTemporaryBuildableForInstanceIndex( buildableClass, index );
	// The effect is built from the lightweight's data, so it has to come before that data is
	// reset. The lightweight is looked up afresh after the temporary has gone.
	CreateDismantleEffectForRuntimeData( *FindValidLightweight( buildableClass, index ), nullptr, FindInstanceData( buildableClass ) );
	InvalidateRuntimeInstanceDataForIndex( buildableClass, index );
}

void AKRLightweightBuildableSubsystem::RemoveByBuildable( AKRBuildable* buildable )
{
	if( !buildable )
	{
		return;
	}
	const FLightweightBuildableKey Key{ buildable->GetClass(), buildable->GetLightweightRuntimeIndex() };
	if( !FindValidLightweight( Key.BuildableClass, Key.RuntimeIndex ) )
	{
		UE_LOG( LogGame, Error,
			TEXT( "AKRLightweightBuildableSubsystem::RemoveByBuildable FAILED! Invalid runtime data index %i (this should never happen, fix it.)" ),
			Key.RuntimeIndex );
		return;
	}

	// The actor lives on through its dismantle effect, and must not keep the handles that are about to be freed.
	buildable->mInstanceHandles.Empty();
	InvalidateRuntimeInstanceDataForIndex( Key.BuildableClass, Key.RuntimeIndex );
	if( FInstanceToTemporaryBuildable* const Temporary = mTemporariesByKey.FindRef( Key ) )
	{
		ForgetTemporary( Temporary );
	}
}

void AKRLightweightBuildableSubsystem::InvalidateRuntimeInstanceDataForIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	// The effects and the grid refer to the handles, which RemoveInstances frees.
	StopBuildEffects( { buildableClass, index } );
	// Neither the class nor the index is tested here. Callers must have found the lightweight with
	// FindValidLightweight first.
	FRuntimeBuildableInstanceData& Lightweight = mRuntimeInstanceData.FindChecked( buildableClass )[ index ];
	RemoveFromGrid( buildableClass, Lightweight );
	AAbstractInstanceManager::RemoveInstances( this, Lightweight.InstanceHandles, true );
	FKRBackgroundThread::OnGroundChanged( GetWorld(), buildableClass, Lightweight.Transform.GetLocation(), true );

	// Fetched before Reset clears the entry, because the blueprint is told only afterwards.
	AKRBlueprintProxy* const Blueprint = Lightweight.BlueprintProxy.Get();
	// The entry is emptied but stays in the array, which keeps the indices of the lightweights
	// behind it valid.
	Lightweight.Reset();
	if( Blueprint )
	{
		Blueprint->UnregisterLightweightInstance( buildableClass, index );
	}
	for( AKRLightweightBuildableRepProxy* const Proxy : mAllLightweightReplicationProxies )
	{
		Proxy->AddRemovedRuntimeDataForIndex( buildableClass, index );
	}
}

// --- Looking up ---

FRuntimeBuildableInstanceData* AKRLightweightBuildableSubsystem::GetRuntimeDataForBuildableClassAndIndex(
	TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	TArray<FRuntimeBuildableInstanceData>* const Lightweights = mRuntimeInstanceData.Find( buildableClass );
	// The result may be a reset entry, which FindValidLightweight filters out. The pointer becomes
	// invalid when the array of this class grows.
	return Lightweights && Lightweights->IsValidIndex( index ) ? &( *Lightweights )[ index ] : nullptr;
}

FRuntimeBuildableInstanceData* AKRLightweightBuildableSubsystem::FindValidLightweight( TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	FRuntimeBuildableInstanceData* const Lightweight = GetRuntimeDataForBuildableClassAndIndex( buildableClass, index );
	return Lightweight && Lightweight->IsValid() ? Lightweight : nullptr;
}

int32 AKRLightweightBuildableSubsystem::GetRuntimeDataIndexForBuildable( AKRBuildable* buildable )
{
	if( !buildable || buildable->mInstanceHandles.IsEmpty() )
	{
		return INDEX_NONE;
	}
	const int32 Index = buildable->GetLightweightRuntimeIndex();
	const FRuntimeBuildableInstanceData* const Lightweight = GetRuntimeDataForBuildableClassAndIndex( buildable->GetClass(), Index );
	// A reset entry has no handles, so this test must come before the first handle is read below.
	if( Lightweight && Lightweight->InstanceHandles.IsEmpty() )
	{
		UE_LOG( LogGame, Log, TEXT( "Invalid Runtime Handle!" ) );
		return INDEX_NONE;
	}
	// The index alone is not enough. The actor and the entry must share the same first handle,
	// otherwise the index belongs to another lightweight.
	return Lightweight && Lightweight->InstanceHandles[ 0 ] == buildable->mInstanceHandles[ 0 ] ? Index : INDEX_NONE;
}

TSubclassOf<UKRRecipe> AKRLightweightBuildableSubsystem::GetBuiltWithRecipeForBuildableClass( TSubclassOf<AKRBuildable> buildableClass ) const
{
	const TArray<FRuntimeBuildableInstanceData>* const Lightweights = mRuntimeInstanceData.Find( buildableClass );
	// Entries without a recipe are passed over. Later lightweights may have been built with other
	// recipes, which AddInitialBundle allows for.
	const FRuntimeBuildableInstanceData* const First = Lightweights
		? Lightweights->FindByPredicate( []( const FRuntimeBuildableInstanceData& lightweight ) { return lightweight.HasRecipe(); } )
		: nullptr;
	return First ? First->BuiltWithRecipe.Get() : nullptr;
}

bool AKRLightweightBuildableSubsystem::ResolveLightweightInstance( const FInstanceHandle& handle, FLightweightBuildableInstanceRef& out_ref )
{
	const TSharedPtr<FLightweightBuildableInstanceHandleMetadata> Metadata = handle.GetInstanceMetadata<FLightweightBuildableInstanceHandleMetadata>();
	AKRLightweightBuildableSubsystem* const Subsystem = handle.GetOwner<AKRLightweightBuildableSubsystem>();
	// Handles that carry no such metadata or belong to another owner give false and leave out_ref
	// untouched.
	if( !Metadata || !Subsystem )
	{
		return false;
	}
	out_ref.Initialize( Subsystem, Metadata->BuildableClass, Metadata->RuntimeIndex );
	return true;
}

// --- Customization ---

void AKRLightweightBuildableSubsystem::SetCustomizationDataOnInstance(
	TSubclassOf<AKRBuildable> buildableClass, FFactoryCustomizationData customization, int32 index )
{
	FRuntimeBuildableInstanceData* const Lightweight = FindValidLightweight( buildableClass, index );
	if( !Lightweight || !mCachedGameState )
	{
		return;
	}
	ResolveCustomization( customization );
	// Stored after it has been resolved, so that the lightweight, its instances and the temporary
	// standing in for it get the same data.
	Lightweight->CustomizationData = customization;
	ApplyCustomization( *Lightweight );
	if( AKRBuildable* const Temporary = FindTemporaryByBuildableClassAndIndex( buildableClass, index ) )
	{
		Temporary->SetCustomizationData_Native( customization, true );
	}
}

void AKRLightweightBuildableSubsystem::ResolveCustomization( FFactoryCustomizationData& customization )
{
	// A loaded actor may hand itself over before this subsystem has begun play.
	customization.Initialize( mCachedGameState ? mCachedGameState.Get() : AKRGameState::Get( GetWorld() ), KRCustomDataIndex::NumPerInstance );
}

void AKRLightweightBuildableSubsystem::ApplyCustomization( const FRuntimeBuildableInstanceData& lightweight )
{
	AAbstractInstanceManager::SetCustomPrimitiveDataOnHandles( lightweight.InstanceHandles, lightweight.CustomizationData.Data, true );
	KeepClassesAlive( lightweight );
}

void AKRLightweightBuildableSubsystem::KeepClassesAlive( const FRuntimeBuildableInstanceData& lightweight )
{
	mClassesUsedByLightweights.Add( lightweight.BuiltWithRecipe.Get() );
	KeepClassesAlive( lightweight.CustomizationData );
}

void AKRLightweightBuildableSubsystem::KeepClassesAlive( const FFactoryCustomizationData& customization )
{
	for( UClass* const Class : { customization.SwatchDesc.Get(), customization.MaterialDesc.Get(), customization.PatternDesc.Get(),
			 customization.SkinDesc.Get(), customization.OverrideColorData.PaintFinish.Get() } )
	{
		// A customization need not name all five classes, so null entries are left out.
		if( Class )
		{
			mClassesUsedByLightweights.Add( Class );
		}
	}
}

void AKRLightweightBuildableSubsystem::RefreshSomeCustomizations()
{
	// A new request restarts the pass with all classes. What was left of a running pass is
	// discarded, since the new one covers it.
	if( mRefreshAllInstanceCustomization )
	{
		mRefreshAllInstanceCustomization = false;
		mRuntimeInstanceData.GenerateKeyArray( mPendingCustomizationRefreshClasses );
		mCustomizationRefreshCursor = 0;
	}

	int32 NumRecolored = 0;
	// Without a game state the pass is kept and continues in a later frame.
	while( mCachedGameState && !mPendingCustomizationRefreshClasses.IsEmpty() )
	{
		// Found anew in each frame, because the array may have moved in memory since the last one.
		// If the class has no array, the inner loop is skipped and the class is dropped.
		TArray<FRuntimeBuildableInstanceData>* const Lightweights = mRuntimeInstanceData.Find( mPendingCustomizationRefreshClasses.Last() );
		while( Lightweights && mCustomizationRefreshCursor < Lightweights->Num() )
		{
			// The cursor moves on before the work, so that the next frame resumes with the
			// following entry. For 1200 valid lightweights of one class, three frames recolor 501,
			// 501 and 198.
			FRuntimeBuildableInstanceData& Lightweight = ( *Lightweights )[ mCustomizationRefreshCursor++ ];
			if( Lightweight.IsValid() )
			{
				ResolveCustomization( Lightweight.CustomizationData );
				ApplyCustomization( Lightweight );
				// Only recolored lightweights count towards the limit, and reset entries are
				// passed over without using it up.
				if( ++NumRecolored == LightweightRecolorsPerFrame )
				{
					return;
				}
			}
		}
		// Classes are taken from the end of the list, and the next one starts again at index 0.
		mPendingCustomizationRefreshClasses.Pop();
		mCustomizationRefreshCursor = 0;
	}
}
