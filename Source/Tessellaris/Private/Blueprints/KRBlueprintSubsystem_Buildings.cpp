// How buildings become a blueprint, and a blueprint becomes buildings.

#include "Blueprints/KRBlueprintProxy.h"
#include "Blueprints/KRBlueprintDescriptor.h"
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
#include "Misc/ScopeExit.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Save/KRBlueprintArchiveProxies.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRFastSaveReferenceCollector.h"
#include "Save/KRLoadScope.h"
#include "Save/KRSaveInterface.h"
#include "Save/KRSaveSystem.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"

static void SetBlueprintArchiveVersion( FArchive& ar, int32 saveVersion )
{
	ar.SetCustomVersion( FSaveCustomVersion::GUID, saveVersion, TEXT( "SaveVersion" ) );
	ar.ArIsSaveGame = true;
}

// --- Cost ---

void AKRBlueprintSubsystem::CalculateBlueprintCost( const TArray<AKRBuildable*>& buildables, TArray<FItemAmount>& out_cost ) const
{
	out_cost.Reset();
	for( const FInventoryStack& Stack : KRDismantleRefund::GetRefundOfGroup( buildables, false ) )
	{
		out_cost.Emplace( Stack.Item.ItemClass, Stack.NumItems );
	}
	// A refund contains the paint already.
	CalculateBlueprintCustomizationCost( buildables.FilterByPredicate( []( AKRBuildable* building )
											 { return IsValid( building ) && !IKRDismantleInterface::Execute_CanDismantle( building ); } ),
		out_cost );
	UKRInventoryLibrary::ConsolidateItemsAmount( out_cost );
}

void AKRBlueprintSubsystem::CalculateBlueprintCost( const TArray<AKRBuildable*>& buildables, TArray<FBlueprintItemAmount>& out_cost ) const
{
	TArray<FItemAmount> Cost;
	CalculateBlueprintCost( buildables, Cost );
	out_cost.Reset( Cost.Num() );
	for( const FItemAmount& Amount : Cost )
	{
		out_cost.Emplace( Amount );
	}
}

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
			const AActor* const Actor = Cast<AActor>( object ) ? Cast<AActor>( object ) : object->GetTypedOuter<AActor>();
			return !Actor || !FBlueprintArchiveObjectTOCProxy::IsActorClassAllowed( Actor->GetClass() ) || Actor->HasAnyFlags( RF_WasLoaded );
		} );
}

void AKRBlueprintSubsystem::GatherRecipes( const TArray<AKRBuildable*>& buildables, FBlueprintHeader& out_header )
{
	for( const AKRBuildable* const Buildable : buildables )
	{
		const TSubclassOf<UKRRecipe> Recipe = Buildable->GetBuiltWithRecipe();
		out_header.RecipeRefs.AddUnique( FObjectReferenceDisc( Recipe ) );
		if( Recipe )
		{
			out_header.Recipes.AddUnique( Recipe );
		}
	}
}

bool AKRBlueprintSubsystem::HasRoomForBlueprint( const FString& blueprintName ) const
{
	return mAllBlueprintDescriptors.Num() < MaxBlueprints || FindBlueprintDescriptor( blueprintName );
}

bool AKRBlueprintSubsystem::WriteBlueprintToArchive(
	const FBlueprintRecord& record, const FTransform& origin, const TArray<AKRBuildable*>& buildables, FIntVector dimensions, FBlueprintHeader& out_header )
{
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
	FBlueprintHeader& Header = mStoredBlueprintData.Header;
	Header.BlueprintName = FindStoredName( record.BlueprintName );
	Header.Dimensions = dimensions;
	Header.SaveVersion = FSaveCustomVersion::LatestVersion;
	Header.BuildVersion = FEngineVersion::Current().GetChangelist();
	CalculateBlueprintCost( Buildables, Header.Cost );
	GatherRecipes( Buildables, Header );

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

	out_header = Header;
	return WriteBlueprintToDisk( record );
}

void AKRBlueprintSubsystem::WriteObjects( const FTransform& origin, const TArray<AKRBuildable*>& buildables )
{
	TArray<UObject*> Objects;
	CollectObjects( buildables, Objects );
	for( UObject* const Object : Objects )
	{
		IKRSaveInterface::Execute_PreSaveGame( Object, FSaveCustomVersion::LatestVersion, FEngineVersion::Current().GetChangelist() );
	}

	// A copy belongs neither to this designer nor to the placement that a building may come from.
	TArray<TPair<AKRBuildableBlueprintDesigner*, AKRBlueprintProxy*>> Owners;
	for( AKRBuildable* const Buildable : buildables )
	{
		Owners.Emplace( std::exchange( Buildable->mBlueprintDesigner, nullptr ), std::exchange( Buildable->mBlueprintProxy, nullptr ) );
	}

	FMemoryWriter TOCWriter( mStoredBlueprintData.TOCBytes );
	FMemoryWriter DataWriter( mStoredBlueprintData.DataBytes );
	SetBlueprintArchiveVersion( TOCWriter, FSaveCustomVersion::LatestVersion );
	SetBlueprintArchiveVersion( DataWriter, FSaveCustomVersion::LatestVersion );
	FBlueprintArchiveObjectTOCProxy TOC( TOCWriter, GetWorld(), origin );
	FBlueprintArchiveObjectDataProxy Data( DataWriter, GetWorld() );
	TOC << Objects;
	Data << Objects;

	for( int32 Index = 0; Index < buildables.Num(); ++Index )
	{
		buildables[ Index ]->mBlueprintDesigner = Owners[ Index ].Key;
		buildables[ Index ]->mBlueprintProxy = Owners[ Index ].Value;
	}
}

// --- Loading ---

void AKRBlueprintSubsystem::CreateBlueprintWorld()
{
	mBlueprintWorld = UWorld::CreateWorld( EWorldType::None, false, TEXT( "FactoryBlueprintWorld" ) );
	mBlueprintWorld->BeginPlay();
}

void AKRBlueprintSubsystem::ClearBlueprintWorld()
{
	for( TActorIterator<AActor> It( mBlueprintWorld ); It; ++It )
	{
		if( FBlueprintArchiveObjectTOCProxy::IsActorClassAllowed( It->GetClass() ) )
		{
			It->Destroy();
		}
	}
	mBlueprintWorldBuildables.Reset();
}

bool AKRBlueprintSubsystem::CreateStoredObjects(
	UWorld& world, const FTransform& transform, AKRBuildableBlueprintDesigner* designer, TArray<UObject*>& out_objects )
{
	const FKRLoadScope Load( *this );
	FObjectReferenceDisc::ForceUseRedirects = true;
	FObjectReferenceDisc::SuppressResolveErrors = true; // Nothing exists before it is created here.
	const FString LevelOfOriginals = GetWorld()->GetName();
	UKRSaveSystem::AddBlueprintMapRedirector( LevelOfOriginals, world.GetName() );
	ON_SCOPE_EXIT { UKRSaveSystem::RemoveBlueprintMapRedirector( LevelOfOriginals ); };

	FMemoryReader TOCReader( mStoredBlueprintData.TOCBytes );
	FMemoryReader DataReader( mStoredBlueprintData.DataBytes );
	SetBlueprintArchiveVersion( TOCReader, mStoredBlueprintData.Header.SaveVersion );
	SetBlueprintArchiveVersion( DataReader, mStoredBlueprintData.Header.SaveVersion );
	FBlueprintArchiveObjectTOCProxy TOC( TOCReader, &world, transform );
	FBlueprintArchiveObjectDataProxy Data( DataReader, &world );
	TOC.mDesigner = designer;
	TOC.mIgnoredClasses = TArray<UClass*>( mBlacklistedBlueprintCollectClasses );

	// All objects exist before the first reference between them is read.
	TOC << out_objects;
	int32 NumRecords = 0;
	Data << NumRecords;
	for( int32 Index = 0; Index < FMath::Min( NumRecords, out_objects.Num() ) && !Data.IsError(); ++Index )
	{
		Data << out_objects[ Index ];
	}
	if( !TOC.IsError() && !Data.IsError() )
	{
		return true;
	}
	for( UObject* const Object : out_objects )
	{
		if( AActor* const Actor = Cast<AActor>( Object ) )
		{
			Actor->Destroy();
		}
	}
	return false;
}

void AKRBlueprintSubsystem::LoadStoredBlueprint( UKRBlueprintDescriptor* descriptor, const FTransform& transform, TArray<AKRBuildable*>& out_buildables,
	bool loadIntoBlueprintWorld, AKRBuildableBlueprintDesigner* designer, APawn* instigator, const TFunction<void( AKRBuildable* )>& callback,
	AKRBlueprintProxy* proxy )
{
	if( loadIntoBlueprintWorld )
	{
		mBlueprintWorld ? ClearBlueprintWorld() : CreateBlueprintWorld();
	}
	const FString Name = descriptor ? descriptor->GetItemNameFromInstanceAsString() : FString();
	if( Name.IsEmpty() )
	{
		return;
	}
	if( !ReadBlueprintFromDisc( Name ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Could Not load file blueprint, aborting" ) );
		return;
	}
	if( !FindCachedHeader( Name ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Could Not load file blueprint, missing header reference. aborting!" ) );
		return;
	}
	TArray<UObject*> Objects;
	if( !CreateStoredObjects( loadIntoBlueprintWorld ? *mBlueprintWorld : *GetWorld(), transform, designer, Objects ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "The buildings of the blueprint '%s' are damaged, so none is built" ), *Name );
		return;
	}
	Objects.RemoveAll( []( const UObject* object ) { return !IsValid( object ); } );
	for( UObject* const Object : Objects )
	{
		IKRSaveInterface::Execute_PostLoadGame( Object, mStoredBlueprintData.Header.SaveVersion, mStoredBlueprintData.Header.BuildVersion );
	}

	TArray<AKRBuildable*> Buildables;
	for( UObject* const Object : Objects )
	{
		if( AKRBuildable* const Buildable = Cast<AKRBuildable>( Object ) )
		{
			Buildables.Add( Buildable );
		}
	}
	if( !loadIntoBlueprintWorld )
	{
		++mBlueprintBuildEffectID;
	}
	for( AKRBuildable* const Buildable : Buildables )
	{
		Buildable->PostSerializedFromBlueprint( loadIntoBlueprintWorld );
		if( !loadIntoBlueprintWorld )
		{
			Buildable->mBlueprintBuildEffectID = mBlueprintBuildEffectID;
			Buildable->mIsPlayingBuildEffect = true;
			Buildable->mIsBlueprintBuildEffect = true;
		}
		if( callback )
		{
			callback( Buildable );
		}
		if( !designer || Buildable->GetBlueprintDesigner() == designer )
		{
			out_buildables.AddUnique( Buildable );
		}
	}
	if( proxy )
	{
		proxy->AssignBuildables( out_buildables );
	}
	if( loadIntoBlueprintWorld )
	{
		mBlueprintWorldBuildables = Buildables;
		return;
	}

	for( UObject* const Object : Objects )
	{
		if( AActor* const Actor = Cast<AActor>( Object ) )
		{
			Actor->DeferredBeginPlay();
		}
	}
	FBlueprintBuildEffectData Effect;
	Effect.Transform = transform;
	Effect.ID = mBlueprintBuildEffectID;
	Effect.NumBuildables = Buildables.Num();
	Effect.Instigator = instigator;
	Multicast_AddBlueprintBuildEffectData( Effect );
}
