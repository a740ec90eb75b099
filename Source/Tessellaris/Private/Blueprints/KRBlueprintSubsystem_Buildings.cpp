// How buildings become a blueprint, and a blueprint becomes buildings.

#include "Blueprints/KRBlueprintProxy.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintObjects.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRDismantleRefund.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "GameFramework/Pawn.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRLogCategories.h"
#include "Misc/EngineVersion.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Save/KRBlueprintArchiveProxies.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRFastSaveReferenceCollector.h"
#include "Save/KRSaveInterface.h"
#include "Save/KRSaveSystem.h"
#include "Serialization/MemoryWriter.h"

#include <utility>

// Both streams of a blueprint need the same settings. ArIsSaveGame limits property serialization
// to the properties marked as SaveGame.
static void SetBlueprintArchiveVersion( FArchive& ar, int32 saveVersion )
{
	ar.SetCustomVersion( FSaveCustomVersion::GUID, saveVersion, TEXT( "SaveVersion" ) );
	ar.ArIsSaveGame = true;
}

// --- Cost ---

void AKRBlueprintSubsystem::CalculateBlueprintCost( const TArray<AKRBuildable*>& buildables, TArray<FItemAmount>& out_cost ) const
{
	out_cost.Reset();
	// The price of a blueprint is what dismantling its buildings as a group would give back.
	for( const FInventoryStack& Stack : KRDismantleRefund::GetRefundOfGroup( buildables, false ) )
	{
		out_cost.Emplace( Stack.Item.ItemClass, Stack.NumItems );
	}
	// A refund contains the price of the customization already.
	CalculateBlueprintCustomizationCost( buildables.FilterByPredicate( [ &buildables ]( AKRBuildable* building )
											 { return IsValid( building ) && !KRDismantleRefund::CanFallWithGroup( *building, buildables ); } ),
		out_cost );
	// Comes last, because both steps above can add the same item several times. Entries of 10 and
	// 5 of one item become a single entry of 15.
	UKRInventoryLibrary::ConsolidateItemsAmount( out_cost );
}

void AKRBlueprintSubsystem::CalculateBlueprintCost( const TArray<AKRBuildable*>& buildables, TArray<FBlueprintItemAmount>& out_cost ) const
{
	TArray<FItemAmount> Cost;
	CalculateBlueprintCost( buildables, Cost );
	// Empties the array but reserves room for all entries.
	out_cost.Reset( Cost.Num() );
	for( const FItemAmount& Amount : Cost )
	{
		out_cost.Emplace( Amount );
	}
}

// Counts how often each skin, pattern and swatch is used, then charges the ingredients of its
// recipe that many times. Four buildings with one swatch whose recipe takes 2 of an item add 8 of
// it. The result is appended to out_cost, which is not cleared, and the buildings must be
// non-null.
void AKRBlueprintSubsystem::CalculateBlueprintCustomizationCost( const TArray<AKRBuildable*>& buildables, TArray<FItemAmount>& out_cost ) const
{
	TMap<UClass*, int32> NumUses;
	for( AKRBuildable* const Buildable : buildables )
	{
		const FFactoryCustomizationData& Paint = Buildable->GetCustomizationData_Native();
		for( UClass* const Descriptor : { Paint.SkinDesc.Get(), Paint.PatternDesc.Get(), Paint.SwatchDesc.Get() } )
		{
			if( Descriptor )
			{
				++NumUses.FindOrAdd( Descriptor );
			}
		}
	}

	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	TArray<TSubclassOf<UKRCustomizationRecipe>> CustomizationRecipes;
	if( Recipes )
	{
		Recipes->GetAllAvailableCustomizationRecipes( CustomizationRecipes );
	}
	for( const TSubclassOf<UKRCustomizationRecipe>& Recipe : CustomizationRecipes )
	{
		int32 Num = 0;
		// Taking the entry out of the map means that a second recipe for the same descriptor
		// charges nothing more. Descriptors that no available recipe covers stay in the map and
		// cost nothing.
		if( NumUses.RemoveAndCopyValue( UKRCustomizationRecipe::GetCustomizationDescriptor( Recipe ), Num ) )
		{
			for( const FItemAmount& Ingredient : UKRRecipe::GetIngredients( Recipe ) )
			{
				out_cost.Emplace( Ingredient.ItemClass, Ingredient.Amount * Num );
			}
		}
	}
}

// --- Writing ---

void AKRBlueprintSubsystem::CollectObjects( const TArray<AKRBuildable*>& buildables, TArray<UObject*>& out_objects ) const
{
	FFastSaveReferenceCollector Collector( GetWorld(), nullptr, out_objects );
	for( const TSubclassOf<UObject>& Class : mBlacklistedBlueprintCollectClasses )
	{
		Collector.mExcludedClasses.Add( Class );
	}
	// The given buildings are in the result anyway, and must not lead to others. A docked vehicle, for example, knows all stations of its route.
	Collector.mExcludedClasses.Append( { AKRBuildable::StaticClass(), APawn::StaticClass() } );
	Collector.CollectReferences( TArray<UObject*>( buildables ) );

	out_objects.RemoveAll(
		[]( const UObject* object )
		{
			// An object that is no actor, such as a component, is judged by the actor it lies in,
			// and is dropped if there is none. RF_WasLoaded marks actors that came from a package,
			// as those placed in a map do, and these are not part of a blueprint.
			const AActor* const Actor = Cast<AActor>( object ) ? Cast<AActor>( object ) : object->GetTypedOuter<AActor>();
			return !Actor || !FBlueprintArchiveObjectTOCProxy::IsActorClassAllowed( Actor->GetClass() ) || Actor->HasAnyFlags( RF_WasLoaded );
		} );
}

void AKRBlueprintSubsystem::GatherRecipes( const TArray<AKRBuildable*>& buildables, FBlueprintHeader& out_header )
{
	for( const AKRBuildable* const Buildable : buildables )
	{
		const TSubclassOf<UKRRecipe> Recipe = Buildable->GetBuiltWithRecipe();
		// A building without a recipe still adds its empty reference here, but adds nothing to
		// Recipes. Each distinct value is listed once.
		out_header.RecipeRefs.AddUnique( FObjectReferenceDisc( Recipe ) );
		if( Recipe )
		{
			out_header.Recipes.AddUnique( Recipe );
		}
	}
}

bool AKRBlueprintSubsystem::HasRoomForBlueprint( const FString& blueprintName ) const
{
	// The limit applies to new names only. A full session can still overwrite a blueprint that it
	// has.
	return mAllBlueprintDescriptors.Num() < MaxBlueprints || FindBlueprintDescriptor( blueprintName );
}

bool AKRBlueprintSubsystem::WriteBlueprintToArchive(
	const FBlueprintRecord& record, const FTransform& origin, const TArray<AKRBuildable*>& buildables, FIntVector dimensions, FBlueprintHeader& out_header )
{
	// Everything below works on this filtered list, so the cost, the recipes and the written
	// objects agree with each other, and no building needs another check.
	const TArray<AKRBuildable*> Buildables = buildables.FilterByPredicate( []( const AKRBuildable* building ) { return IsValid( building ); } );
	if( Buildables.IsEmpty() )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "A blueprint without buildings is not saved" ) );
		return false;
	}
	if( !HasRoomForBlueprint( record.BlueprintName ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "The session has %d blueprints already, so no new one is saved" ), mAllBlueprintDescriptors.Num() );
		return false;
	}

	mStoredBlueprintData = FBlueprintSaveData();
	// The old hash belonged to the data that was just discarded.
	mStoredBlueprintHash.Empty();
	FBlueprintHeader& Header = mStoredBlueprintData.Header;
	Header.BlueprintName = FindStoredName( record.BlueprintName );
	Header.Dimensions = dimensions;
	Header.SaveVersion = FSaveCustomVersion::LatestVersion;
	Header.BuildVersion = FEngineVersion::Current().GetChangelist();
	CalculateBlueprintCost( Buildables, Header.Cost );
	GatherRecipes( Buildables, Header );

	// The two notifications enclose the writing, and each building that gets the first also gets
	// the second. An early return between the loops would leave buildings in their prepared state.
	for( AKRBuildable* const Buildable : Buildables )
	{
		Buildable->PreSerializedToBlueprint();
	}
	WriteObjects( origin, Buildables );
	for( AKRBuildable* const Buildable : Buildables )
	{
		Buildable->PostSerializedToBlueprint();
	}
	UE_LOG( LogGame, Log, TEXT( "Total Toc and Data size: %i" ), mStoredBlueprintData.TOCBytes.Num() + mStoredBlueprintData.DataBytes.Num() );

	// Copied before the file is written, so the caller has the header even if that fails. The
	// earlier returns leave it untouched.
	out_header = Header;
	return WriteBlueprintToDisk( record );
}

void AKRBlueprintSubsystem::WriteObjects( const FTransform& origin, const TArray<AKRBuildable*>& buildables )
{
	TArray<UObject*> Objects;
	CollectObjects( buildables, Objects );
	// All objects are told before the first byte is written, since this call may still change what
	// they store.
	for( UObject* const Object : Objects )
	{
		IKRSaveInterface::Execute_PreSaveGame( Object, FSaveCustomVersion::LatestVersion, FEngineVersion::Current().GetChangelist() );
	}

	// A copy belongs neither to this designer nor to the placement that a building may come from.
	TArray<TPair<AKRBuildableBlueprintDesigner*, AKRBlueprintProxy*>> Owners;
	for( AKRBuildable* const Buildable : buildables )
	{
		// Clears both links for the time of the writing and remembers them in the order of the
		// buildings. Nothing may leave the function before the loop at the end has put them back.
		Owners.Emplace( std::exchange( Buildable->mBlueprintDesigner, nullptr ), std::exchange( Buildable->mBlueprintProxy, nullptr ) );
	}

	FMemoryWriter TOCWriter( mStoredBlueprintData.TOCBytes );
	FMemoryWriter DataWriter( mStoredBlueprintData.DataBytes );
	SetBlueprintArchiveVersion( TOCWriter, FSaveCustomVersion::LatestVersion );
	SetBlueprintArchiveVersion( DataWriter, FSaveCustomVersion::LatestVersion );
	FBlueprintArchiveObjectTOCProxy TOC( TOCWriter, GetWorld(), origin );
	FBlueprintArchiveObjectDataProxy Data( DataWriter, GetWorld() );
	// Both streams are written from the same array, so the table of contents and the data list the
	// objects in the same order. Only the table of contents is given the origin.
	TOC << Objects;
	Data << Objects;

	for( int32 Index = 0; Index < buildables.Num(); ++Index )
	{
		// The index ties a building to its saved links, so the list must be the same one, in the
		// same order, as above.
		buildables[ Index ]->mBlueprintDesigner = Owners[ Index ].Key;
		buildables[ Index ]->mBlueprintProxy = Owners[ Index ].Value;
	}
}

// --- Loading ---

void AKRBlueprintSubsystem::CreateBlueprintWorld()
{
	// A separate world in which previews are built, apart from the one that is played. The second
	// argument keeps the engine from being told about it.
	mBlueprintWorld = UWorld::CreateWorld( EWorldType::None, false, TEXT( "FactoryBlueprintWorld" ) );
	mBlueprintWorld->BeginPlay();
}

void AKRBlueprintSubsystem::ClearBlueprintWorld()
{
	for( TActorIterator<AActor> It( mBlueprintWorld ); It; ++It )
	{
		// Only actors that a blueprint may contain are destroyed. Others that the world needs for
		// itself, such as its settings, stay.
		if( FBlueprintArchiveObjectTOCProxy::IsActorClassAllowed( It->GetClass() ) )
		{
			It->Destroy();
		}
	}
	// The list would otherwise keep pointers to destroyed buildings.
	mBlueprintWorldBuildables.Reset();
}

// Says where a blueprint goes and on whose behalf. LoadStoredBlueprint uses it within one call,
// but a placement keeps it over many frames, so the pawn and the proxy are held weakly and must be
// tested before use.
struct AKRBlueprintSubsystem::FBlueprintTarget
{
	FTransform Transform;
	AKRBuildableBlueprintDesigner* Designer = nullptr;
	TWeakObjectPtr<APawn> Instigator;
	/** Called with each building before any begins play. */
	TFunction<void( AKRBuildable* )> Callback;
	TWeakObjectPtr<AKRBlueprintProxy> Proxy;
	bool IsPreview = false;
};

// A blueprint whose buildings come into being over several frames. It goes through creation, the
// begin of play and the sending to clients, in this order, and owns its blueprint data until
// FinishPlacement offers that back.
struct AKRBlueprintSubsystem::FBlueprintPlacement
{
	// Members are initialized in the order of their declaration. Objects is built from the
	// Blueprint member, not from the parameter that was moved away, so Blueprint must stay
	// declared before it.
	FBlueprintPlacement( const AKRBlueprintSubsystem& subsystem, FBlueprintSaveData&& blueprint, const FBlueprintTarget& target )
		: Blueprint( MoveTemp( blueprint ) )
		, Target( target )
		, Objects(
			  subsystem, Blueprint, *subsystem.GetWorld(), target.Transform, target.Designer, TArray<UClass*>( subsystem.mBlacklistedBlueprintCollectClasses ) )
	{}

	/** Taken out of mStoredBlueprintData: before the last building exists, other blueprints may be read, and the file may be deleted. */
	FBlueprintSaveData Blueprint;
	// Goes with the data: it is taken from mStoredBlueprintHash and returned there together with
	// it.
	FString Hash;
	const FBlueprintTarget Target;
	FKRBlueprintObjects Objects;
	// Holds the callback of the one who placed the blueprint first, then those that CallWhenPlaced
	// adds while the buildings are not finished.
	TArray<FOnBlueprintPlaced> OnPlaced;
	/** Whether the buildings have begun play. What is left then is to send them to the clients. */
	bool IsBuilt = false;
};

// Succeeds only if the file can be read and a header of that name is cached. Callers then find the
// blueprint in mStoredBlueprintData. A null descriptor is treated like one with an empty name and
// fails.
bool AKRBlueprintSubsystem::ReadBlueprintOfDescriptor( const UKRBlueprintDescriptor* descriptor )
{
	const FString Name = descriptor ? descriptor->GetItemNameFromInstanceAsString() : FString();
	if( Name.IsEmpty() )
	{
		return false;
	}
	if( !ReadBlueprintFromDisc( Name ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Could Not load file blueprint, aborting" ) );
		return false;
	}
	if( !FindCachedHeader( Name ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Could Not load file blueprint, missing header reference. aborting!" ) );
		return false;
	}
	return true;
}

// Builds a blueprint completely within this call, either in the world that is played or as a
// preview. There is no return value: on failure out_buildables simply gets nothing new.
void AKRBlueprintSubsystem::LoadStoredBlueprint( UKRBlueprintDescriptor* descriptor, const FTransform& transform, TArray<AKRBuildable*>& out_buildables,
	bool loadIntoBlueprintWorld, AKRBuildableBlueprintDesigner* designer, APawn* instigator, const TFunction<void( AKRBuildable* )>& callback,
	AKRBlueprintProxy* proxy )
{
	if( loadIntoBlueprintWorld )
	{
		// The previous preview is removed before the new blueprint is read, so after a failed read
		// the preview world stays empty.
		mBlueprintWorld ? ClearBlueprintWorld() : CreateBlueprintWorld();
	}
	if( !ReadBlueprintOfDescriptor( descriptor ) )
	{
		return;
	}
	FKRBlueprintObjects Objects( *this, mStoredBlueprintData, loadIntoBlueprintWorld ? *mBlueprintWorld : *GetWorld(), transform, designer,
		TArray<UClass*>( mBlacklistedBlueprintCollectClasses ) );
	Objects.CreateAll();
	if( Objects.IsDamaged() )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "The buildings of the blueprint '%s' are damaged, so none is built" ),
			*descriptor->GetItemNameFromInstanceAsString() );
		return;
	}
	// Remembers that these contents could be built. PlaceBlueprint may then spread the creation of
	// the same contents over several frames.
	mSoundFiles.Add( mStoredBlueprintHash );
	TakeInObjects( Objects.GetObjects(), mStoredBlueprintData.Header,
		{ .Transform = transform, .Designer = designer, .Instigator = instigator, .Callback = callback, .Proxy = proxy, .IsPreview = loadIntoBlueprintWorld },
		out_buildables );
}

// Turns freshly created objects into working buildings. The order matters: first every object
// finishes loading, then the buildings get their effect, callback and proxy, and only then do the
// actors begin play. A preview stops before that last step.
void AKRBlueprintSubsystem::TakeInObjects(
	const TArray<UObject*>& objects, const FBlueprintHeader& header, const FBlueprintTarget& target, TArray<AKRBuildable*>& out_buildables )
{
	for( UObject* const Object : objects )
	{
		// Uses the versions that the blueprint was saved with, not the current ones, so that
		// objects can adapt older data.
		IKRSaveInterface::Execute_PostLoadGame( Object, header.SaveVersion, header.BuildVersion );
	}

	TArray<AKRBuildable*> Buildables;
	for( UObject* const Object : objects )
	{
		if( AKRBuildable* const Buildable = Cast<AKRBuildable>( Object ) )
		{
			Buildables.Add( Buildable );
		}
	}
	if( !target.IsPreview )
	{
		// One new ID for the whole placement. It joins the buildings to the effect that is
		// announced at the end. Previews have no effect and use up no ID.
		++mBlueprintBuildEffectID;
	}
	for( AKRBuildable* const Buildable : Buildables )
	{
		Buildable->PostSerializedFromBlueprint( target.IsPreview );
		if( !target.IsPreview )
		{
			// Set before play begins, so that a building already knows at that moment that it
			// belongs to an effect.
			Buildable->mBlueprintBuildEffectID = mBlueprintBuildEffectID;
			Buildable->mIsPlayingBuildEffect = true;
			Buildable->mIsBlueprintBuildEffect = true;
		}
		if( target.Callback )
		{
			target.Callback( Buildable );
		}
		// With a designer, only buildings that really belong to it are returned. The number
		// announced for the effect still includes the others.
		if( !target.Designer || Buildable->GetBlueprintDesigner() == target.Designer )
		{
			out_buildables.AddUnique( Buildable );
		}
	}
	if( AKRBlueprintProxy* const Proxy = target.Proxy.Get() )
	{
		// The proxy gets the whole output array, so anything the caller had put in it before is
		// assigned as well.
		Proxy->AssignBuildables( out_buildables );
	}
	if( target.IsPreview )
	{
		// Keeps the preview's buildings until the next ClearBlueprintWorld. They never begin play
		// here and no effect is announced.
		mBlueprintWorldBuildables = Buildables;
		return;
	}

	for( UObject* const Object : objects )
	{
		// The list can also hold objects that are no actors, and these have no begin of play.
		if( AActor* const Actor = Cast<AActor>( Object ) )
		{
			Actor->DeferredBeginPlay();
		}
	}
	FBlueprintBuildEffectData Effect;
	Effect.Transform = target.Transform;
	Effect.ID = mBlueprintBuildEffectID;
	// This is the number that StartBuildEffects waits for. It must count exactly the buildings
	// that were given the ID above.
	Effect.NumBuildables = Buildables.Num();
	Effect.Instigator = target.Instigator;
	Multicast_AddBlueprintBuildEffectData( Effect );
}

// --- Placing ---

bool AKRBlueprintSubsystem::PlaceBlueprint( UKRBlueprintDescriptor* descriptor, const FTransform& transform, AKRBuildableBlueprintDesigner* designer,
	APawn* instigator, const TFunction<void( AKRBuildable* )>& callback, AKRBlueprintProxy& proxy, const FOnBlueprintPlaced& onPlaced )
{
	if( !ReadBlueprintOfDescriptor( descriptor ) )
	{
		return false;
	}
	const FBlueprintTarget Target{ .Transform = transform, .Designer = designer, .Instigator = instigator, .Callback = callback, .Proxy = &proxy };
	// The blueprint is moved into the placement, so the store is free for other reads while this
	// one is under way.
	const TSharedPtr<FBlueprintPlacement> Placement = MakeShared<FBlueprintPlacement>( *this, MoveTemp( mStoredBlueprintData ), Target );
	// An empty hash marks the store as free, which lets FinishPlacement put the data back.
	Placement->Hash = std::exchange( mStoredBlueprintHash, FString() );
	Placement->OnPlaced.Add( onPlaced );

	// Who places a damaged blueprint is told so at once, and pays nothing. A designer lists its contents, so it gets them all at once.
	if( designer || !mSoundFiles.Contains( Placement->Hash ) )
	{
		// Contents that were never built before are created completely, because only then is it
		// known whether they are damaged.
		Placement->Objects.CreateAll();
	}
	else
	{
		// Known contents get just their first part now, and ContinuePlacements creates the rest in
		// later frames.
		Placement->Objects.CreateSome();
	}
	// A small blueprint can be complete after its first part and is then finished right away. On
	// failure FinishPlacement has already destroyed the proxy, so the caller must not use it any
	// more.
	if( Placement->Objects.IsComplete() && !FinishPlacement( *Placement ) )
	{
		return false;
	}
	// ReplicateSome returns true as long as something is left to send. The placement is queued if
	// it is still unbuilt or not fully sent, and is otherwise done with.
	if( !Placement->IsBuilt || Placement->Objects.ReplicateSome() )
	{
		mPlacements.Add( Placement );
	}
	// True means that the placement was accepted. The buildings may still be missing, and onPlaced
	// tells when they are there.
	return true;
}

// Moves only the first placement in the queue on, by one step per frame, so that several large
// blueprints do not add up in one frame. The others wait until it is built, sent and removed.
void AKRBlueprintSubsystem::ContinuePlacements()
{
	if( mPlacements.IsEmpty() )
	{
		return;
	}
	// A copy of the pointer keeps the placement alive even if a callback changes the queue during
	// the step.
	const TSharedPtr<FBlueprintPlacement> Placement = mPlacements[ 0 ];
	if( !Placement->Objects.IsComplete() )
	{
		Placement->Objects.CreateSome();
	}
	else if( !Placement->IsBuilt )
	{
		FinishPlacement( *Placement ); // The begin of play has a frame for itself.
	}
	else if( !Placement->Objects.ReplicateSome() )
	{
		mPlacements.Remove( Placement );
	}
}

void AKRBlueprintSubsystem::FinishPlacements( const FBox& area )
{
	// Loops over a copy, because the callbacks of a finished placement may change the queue.
	for( const TSharedPtr<FBlueprintPlacement>& Placement : TArray<TSharedPtr<FBlueprintPlacement>>( mPlacements ) )
	{
		const AKRBlueprintProxy* const Proxy = Placement->Target.Proxy.Get();
		// Without a proxy the position is unknown, so such a placement is finished in any case.
		const bool IsInArea = !Proxy || area.Intersect( Proxy->GetLocalBounds().TransformBy( Proxy->GetActorTransform() ) );
		if( !Placement->IsBuilt && IsInArea )
		{
			// Skips the spreading over frames. The placement stays in the queue, since
			// ContinuePlacements still has to send it.
			Placement->Objects.CreateAll();
			FinishPlacement( *Placement );
		}
	}
}

// Makes the created objects take effect and tells everyone who waits for them. It returns false if
// no building came out of it, for example because the data is damaged; then the proxy is destroyed
// and none of the callbacks is called.
bool AKRBlueprintSubsystem::FinishPlacement( FBlueprintPlacement& placement )
{
	placement.IsBuilt = true; // Whoever is called below may ask for the end of all placements.
	TArray<AKRBuildable*> Buildables;
	if( placement.Objects.IsDamaged() )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "The buildings of the blueprint '%s' are damaged, so none is built" ),
			*placement.Blueprint.Header.BlueprintName );
	}
	else
	{
		placement.Objects.Reveal();
		TakeInObjects( placement.Objects.GetObjects(), placement.Blueprint.Header, placement.Target, Buildables );
	}
	// The data goes back only if no other blueprint has filled the store meanwhile. After the move
	// the placement's own copy must not be read any more.
	if( mStoredBlueprintHash.IsEmpty() )
	{
		// Players often place a blueprint several times.
		mStoredBlueprintData = MoveTemp( placement.Blueprint );
		mStoredBlueprintHash = MoveTemp( placement.Hash );
	}
	if( Buildables.IsEmpty() )
	{
		if( AKRBlueprintProxy* const Proxy = placement.Target.Proxy.Get() )
		{
			Proxy->Destroy();
		}
		return false;
	}
	// The list cannot grow during this loop: IsBuilt is set already, so CallWhenPlaced no longer
	// finds this placement.
	for( const FOnBlueprintPlaced& OnPlaced : placement.OnPlaced )
	{
		OnPlaced( Buildables );
	}
	return true;
}

// Adds a callback for the buildings of a proxy that are still being created. It returns false if
// no unfinished placement belongs to the proxy, and then the callback is never called, so the
// caller has to go on by itself.
bool AKRBlueprintSubsystem::CallWhenPlaced( const AActor& proxy, const FOnBlueprintPlaced& onPlaced )
{
	const TSharedPtr<FBlueprintPlacement>* const Placement = mPlacements.FindByPredicate(
		[ &proxy ]( const TSharedPtr<FBlueprintPlacement>& placement ) { return !placement->IsBuilt && placement->Target.Proxy.Get() == &proxy; } );
	if( Placement )
	{
		( *Placement )->OnPlaced.Add( onPlaced );
	}
	return Placement != nullptr;
}
