#include "Blueprints/KRBlueprintSubsystem.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintSubsystem )

AKRBlueprintSubsystem::AKRBlueprintSubsystem() { PrimaryActorTick.bCanEverTick = true; }

AKRBlueprintSubsystem* AKRBlueprintSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mBlueprintSubsystem ); }

AKRBlueprintSubsystem* AKRBlueprintSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mBlueprintSubsystem );
}

void AKRBlueprintSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBlueprintSubsystem, mBlueprintCategoryRecords );
	DOREPLIFETIME( AKRBlueprintSubsystem, mServerManifest );
}

// TODO(Blueprints): the bodies of this file, apart from the three short ones at its end.
void AKRBlueprintSubsystem::BeginPlay()
{
	Super::BeginPlay();
	Init();
}
void AKRBlueprintSubsystem::Tick( float deltaSeconds ) { Super::Tick( deltaSeconds ); }
void AKRBlueprintSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason ) { Super::EndPlay( endPlayReason ); }
void AKRBlueprintSubsystem::Init()
{
	CreateBlueprintCategoriesFromRecords();
	mHasInitialized = true;
}
bool AKRBlueprintSubsystem::DeleteBlueprintDescriptor( UKRBlueprintDescriptor* blueprintDesc ) { return false; }
bool AKRBlueprintSubsystem::AreRecipeRequirementsMetForBlueprint( const FBlueprintHeader& header ) const { return header.Recipes.IsEmpty(); }
void AKRBlueprintSubsystem::RefreshBlueprintRecipeRequirements() {}
FString AKRBlueprintSubsystem::GetSessionBlueprintPath() const { return FString(); }
FString AKRBlueprintSubsystem::SanitizeBlueprintFileName( const FString& name ) { return name; }
FString AKRBlueprintSubsystem::SanitizeBlueprintFolderName( const FString& name ) { return name; }
void AKRBlueprintSubsystem::RefreshBlueprintsAndDescriptors() {}
bool AKRBlueprintSubsystem::ReadBlueprintFromDisc( const FString& blueprintName ) { return false; }
bool AKRBlueprintSubsystem::WriteBlueprintConfigToDisk( const FBlueprintRecord& record ) { return false; }
bool AKRBlueprintSubsystem::WriteBlueprintToArchive(
	const FBlueprintRecord& record, const FTransform& origin, const TArray<AKRBuildable*>& buildables, FIntVector dimensions, FBlueprintHeader& out_header )
{
	return false;
}
void AKRBlueprintSubsystem::LoadStoredBlueprint( UKRBlueprintDescriptor* descriptor, const FTransform& transform, TArray<AKRBuildable*>& out_buildables,
	bool loadIntoBlueprintWorld, AKRBuildableBlueprintDesigner* designer, APawn* instigator, const TFunction<void( AKRBuildable* )>& callback,
	AKRBlueprintProxy* proxy )
{}
void AKRBlueprintSubsystem::CalculateBlueprintCost( const TArray<AKRBuildable*>& buildables, TArray<FItemAmount>& out_cost ) const {}
void AKRBlueprintSubsystem::CalculateBlueprintCost( const TArray<AKRBuildable*>& buildables, TArray<FBlueprintItemAmount>& out_cost ) const {}
void AKRBlueprintSubsystem::NotifyBuildableWithBlueprintBuildIDSet( AKRBuildable* buildable, int32 id ) {}
void AKRBlueprintSubsystem::NotifyRuntimeInstanceWithBlueprintBuildIDSet(
	int32 id, int32 runtimeDataIndex, TSubclassOf<AKRBuildable> buildableClass, UAbstractInstanceDataObject* instanceData )
{}
void AKRBlueprintSubsystem::AddBlueprintRecordsFromClient( const TArray<FBlueprintRecord>& records ) {}
void AKRBlueprintSubsystem::SetCategoryRecordsFromClient( const TArray<FBlueprintCategoryRecord>& categoryRecords ) {}
void AKRBlueprintSubsystem::Multicast_DeleteBlueprintDescriptor_Implementation( const FString& blueprintName ) {}
void AKRBlueprintSubsystem::Multicast_AddBlueprintBuildEffectData_Implementation( const FBlueprintBuildEffectData& buildeffectData ) {}
void AKRBlueprintSubsystem::Multicast_BroadcastBlueprintRecordChanges_Implementation( const TArray<FBlueprintRecord>& records ) {}
void AKRBlueprintSubsystem::OnRep_BlueprintCategoryRecords() {}
void AKRBlueprintSubsystem::OnRep_ServerManifest() {}

const FBlueprintHeader* AKRBlueprintSubsystem::FindCachedHeader( const FString& name ) const
{
	return mCachedHeaders.FindByPredicate( [ &name ]( const FBlueprintHeader& header ) { return header.BlueprintName == name; } );
}

void AKRBlueprintSubsystem::UpdateCachedHeader( const FBlueprintHeader& header )
{
	if( const FBlueprintHeader* const Cached = FindCachedHeader( header.BlueprintName ) )
	{
		*const_cast<FBlueprintHeader*>( Cached ) = header;
	}
	else
	{
		mCachedHeaders.Add( header );
	}
}

void AKRBlueprintSubsystem::SetActiveBlueprintHologramDescriptor( UKRBlueprintDescriptor* desc )
{
	mActiveBlueprintDescriptor = UKRBlueprintDescriptor::RequireBuildable( desc );
}

AKRBuildableBlueprintDesigner* AKRBlueprintSubsystem::IsLocationInsideABlueprintDesigner( const FVector& location ) const
{
	const TObjectPtr<AKRBuildableBlueprintDesigner>* const Found = mAllBlueprintDesigners.FindByPredicate(
		[ &location ]( const AKRBuildableBlueprintDesigner* designer ) { return IsValid( designer ) && designer->IsLocationInsideDesigner( location ); } );
	return Found ? Found->Get() : nullptr;
}
