/*
 * Places a blueprint designer together with the storage that belongs to it, which is a child
 * hologram built from the designer's default storage recipe. SpawnChildren creates the child, and
 * SetupComponent keeps a copy of the component that marks its place. Whenever the designer is
 * moved or read from a message, the child is put on that mark. Construct finally links the built
 * storage to the built designer.
 */
#include "Hologram/KRBlueprintDesignerHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableStorage.h"
#include "Components/SceneComponent.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintDesignerHologram )

// Spawning and GetAllowedChildClass must use the same name, or a message could not restore the
// child.
static const FName DesignerStorageChildName( TEXT( "Storage" ) );

void AKRBlueprintDesignerHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBlueprintDesignerHologram, mStorageHologram );
}

TSubclassOf<UKRRecipe> AKRBlueprintDesignerHologram::GetStorageRecipe() const
{
	const AKRBuildableBlueprintDesigner* const Defaults = GetDefaultBuildable<AKRBuildableBlueprintDesigner>();
	return Defaults ? Defaults->mDefaultStorageRecipe : nullptr;
}

void AKRBlueprintDesignerHologram::SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	Super::SpawnChildren( hologramOwner, spawnLocation, hologramInstigator );
	mStorageHologram = Cast<AKRBuildableHologram>(
		SpawnChildHologramFromRecipe( this, DesignerStorageChildName, GetStorageRecipe(), hologramOwner, spawnLocation ) );
	if( mStorageHologram )
	{
		// The storage takes its place from the designer, so it is not judged by the floor beneath
		// it.
		mStorageHologram->SetNeedsValidFloor( false );
	}
}

USceneComponent* AKRBlueprintDesignerHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	if( componentName == TEXT( "StorageLocation" ) )
	{
		// The copy is attached to the hologram and moves with it, so its world transform tells
		// where the storage belongs. The parent class still handles the component afterwards.
		mStorageLocation = DuplicateComponent( attachParent, CastChecked<USceneComponent>( componentTemplate ), componentName );
		mStorageLocation->SetupAttachment( attachParent, attachSocketName );
		mStorageLocation->RegisterComponent();
	}
	return Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
}

void AKRBlueprintDesignerHologram::InitializeClearanceData()
{
	Super::InitializeClearanceData();
	if( const AKRBuildableBlueprintDesigner* const Defaults = GetDefaultBuildable<AKRBuildableBlueprintDesigner>() )
	{
		mClearanceData.Add( Defaults->MakeMarginClearance() );
		mClearanceData.Add( Defaults->MakeVolumeClearance() );
	}
}

// --- Placement ---

void AKRBlueprintDesignerHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// The parent class must move the designer first, since the storage reads its place from a
	// component attached to it.
	Super::SetHologramLocationAndRotation( hitResult );
	OnHologramTransformUpdated();
}

void AKRBlueprintDesignerHologram::OnHologramTransformUpdated()
{
	if( mStorageHologram && mStorageLocation )
	{
		mStorageHologram->SetActorTransform( mStorageLocation->GetComponentTransform() );
	}
}

void AKRBlueprintDesignerHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// Only a message can disable the storage or exchange its recipe, and the designer cannot do without one.
	if( GetStorageRecipe() && !( mStorageHologram && !mStorageHologram->IsDisabled() && mStorageHologram->GetRecipe() == GetStorageRecipe() ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

// --- The construct message ---

TSubclassOf<AKRHologram> AKRBlueprintDesignerHologram::GetAllowedChildClass( FName childName ) const
{
	// Other child names are refused, and so is this one if the designer has no storage recipe.
	return childName == DesignerStorageChildName && GetStorageRecipe() ? AKRBuildableHologram::StaticClass() : nullptr;
}

void AKRBlueprintDesignerHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	// Puts the storage back on its mark, so that its position follows from the designer's.
	OnHologramTransformUpdated();
	if( mStorageHologram )
	{
		// A child that a message has replaced starts with the floor rule of its class.
		mStorageHologram->SetNeedsValidFloor( false );
	}
}

// --- Construction ---

AActor* AKRBlueprintDesignerHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AActor* const Built = Super::Construct( out_children, constructionID );
	const TSubclassOf<AKRBuildable> StorageClass = AKRBuildable::GetBuildableClassFromRecipe( GetStorageRecipe() );
	for( AActor* const Child : out_children )
	{
		// The class must match exactly, so other children are passed over. Without a storage class
		// nothing is linked, and if several children match, the last one stays.
		if( Child && StorageClass && Child->GetClass() == StorageClass )
		{
			CastChecked<AKRBuildableBlueprintDesigner>( Built )->SetStorage( Cast<AKRBuildableStorage>( Child ) );
		}
	}
	return Built;
}
