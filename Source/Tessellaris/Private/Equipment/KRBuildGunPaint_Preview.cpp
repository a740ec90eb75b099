/*
 * Shows on the aimed-at actor what the selected customization would look like before anything is
 * paid. RebuildPreview lays the valid parts over a copy of the target's present look and passes
 * the result to the buildable subsystem. A material, or a skin that is not to be shown on the
 * target itself, also gets a separate actor made of copied meshes, held in mPreviewActor.
 * SpawnPreviewActor builds that actor through the SetupComponent callback and changes the caller's
 * preview data on the way. The outline depends on mHitStatus and mConstructDisqualifiers, so both
 * must be settled before the preview is rebuilt.
 */
#include "Equipment/KRBuildGunPaint.h"

#include "Buildables/KRBuildable.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRFactorySettings.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRComponentHelpers.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstance.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Resources/KRBuildingDescriptor.h"
#include "WheeledVehicles/KRVehicle.h"

/** The preview actor is a little larger than the building, so that their surfaces do not flicker through each other. */
static constexpr double PaintPreviewScale = 1.01;

/** Gives the meshes of a preview actor the colours and the pattern of a customization. */
static void ColorPaintPreview( const AActor& previewActor, const FFactoryCustomizationData& customization )
{
	const TArray<float>& Data = customization.Data;
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( &previewActor ) )
	{
		// Data must have been filled by Initialize() before it is indexed here. A colour takes
		// three floats in a row, so one that starts at index 4 is read from 4, 5 and 6.
		Mesh->SetCustomPrimitiveDataFloat( KRCustomDataIndex::CustomizationPattern, Data[ KRCustomDataIndex::CustomizationPattern ] );
		for( const int32 Color : { KRCustomDataIndex::PrimaryColor, KRCustomDataIndex::SecondaryColor } )
		{
			Mesh->SetCustomPrimitiveDataVector3( Color, FVector( Data[ Color ], Data[ Color + 1 ], Data[ Color + 2 ] ) );
		}
	}
}

// Starts afresh on each call: the old preview actor goes first, and the target is then given
// either the new preview or none.
void UKRBuildGunStatePaint::RebuildPreview( AActor& target )
{
	FFactoryCustomizationData PreviewData = IKRColorInterface::Execute_GetCustomizationData( &target );
	// This changes only the local copy. The target's real customization stays as it is until a
	// shot is made.
	PreviewData.InlineCombine( MakeCustomizationFor( target ) );

	DestroyPreviewActor();
	AKRBuildable* const Buildable = Cast<AKRBuildable>( &target );
	if( mHitStatus.IsMaterialValid && Buildable )
	{
		SpawnPreviewForMaterial( *Buildable, PreviewData );
	}

	const bool ShowsSkinOnTarget = mHitStatus.IsSkinValid && ShouldPreviewSkinOnTarget( target );
	if( ShowsSkinOnTarget )
	{
		UE_LOG( LogGame, Log, TEXT( "HitCanApplySkin && shouldPreviewSkinOnBuildable" ) );
		PreviewData.NeedsSkinUpdate = true;
	}
	else if( mHitStatus.IsSkinValid && Buildable )
	{
		SpawnPreviewForSkin( *Buildable, PreviewData );
	}

	AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() );
	if( Buildables && ( mHitStatus.IsSwatchValid || mHitStatus.IsPatternValid || mHitStatus.IsMaterialValid || ShowsSkinOnTarget ) )
	{
		// Initialize() waits until here because the spawn helpers may still have exchanged
		// MaterialDesc in PreviewData.
		PreviewData.Initialize( AKRGameState::Get( GetWorld() ) );
		Buildables->ApplyCustomizationPreview( Cast<IKRColorInterface>( &target ), PreviewData );
		mHasShownPreview = true;
	}
	else
	{
		// The target may be the same as before and still show a preview of an earlier selection.
		// TickState clears the preview only when the target changes, so it has to be dropped here.
		ClearCustomizationPreview( &target );
	}
}

void UKRBuildGunStatePaint::ClearCustomizationPreview( AActor* actor ) const
{
	// Before the first preview has been applied there is nothing to clear. The validity test
	// covers a null target and one that was destroyed while it was aimed at.
	if( AKRBuildableSubsystem* const Buildables = mHasShownPreview && IsValid( actor ) ? AKRBuildableSubsystem::Get( GetWorld() ) : nullptr )
	{
		Buildables->ClearCustomizationPreview( Cast<IKRColorInterface>( actor ) );
	}
}

bool UKRBuildGunStatePaint::ShouldPreviewSkinOnTarget( const AActor& target ) const
{
	const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() );
	// Empty entries of the list are skipped, and IsA() lets a listed class stand for its
	// subclasses too.
	const auto IsClassOfTarget = [ &target ]( TSubclassOf<AKRBuildable> listed ) { return listed && target.IsA( listed ); };
	return target.IsA<AKRVehicle>() || ( Buildables && Buildables->mPreviewSkinsOnBuildablesList.ContainsByPredicate( IsClassOfTarget ) );
}

// Shows the building that would replace this one. If the material has no recipe for the class, or
// the recipe leads to no buildable, no actor is spawned and the preview data stays unchanged.
void UKRBuildGunStatePaint::SpawnPreviewForMaterial( AKRBuildable& buildable, FFactoryCustomizationData& out_previewData )
{
	const TSubclassOf<UKRRecipe> Recipe = mActiveMaterialDesc.GetDefaultObject()->mBuildableMap.FindRef( buildable.GetClass() );
	if( !Recipe )
	{
		return;
	}
	if( const TSubclassOf<AKRBuildable> VariantClass = AKRBuildable::GetBuildableClassFromRecipe( Recipe ) )
	{
		SpawnPreviewActor( buildable, VariantClass, out_previewData );
		return;
	}
	UE_LOG( LogBuildGun, Error, TEXT( "Customization recipe '%s' does not have a valid KRBuildingDescriptor as it's first product: '%s'" ),
		*Recipe->GetFullName(), *GetFullNameSafe( UKRRecipe::GetDescriptorForRecipe( Recipe ) ) );
}

void UKRBuildGunStatePaint::SpawnPreviewForSkin( AKRBuildable& buildable, FFactoryCustomizationData& out_previewData )
{
	SpawnPreviewActor( buildable, buildable.GetClass(), out_previewData );

	// The skin that restores the default look has no entry, and the copies have that look already.
	const UKRFactorySkinActorData* const Skins = IKRColorInterface::Execute_GetFactorySkinClass( &buildable ).GetDefaultObject();
	if( const FFactorySkinComponentGroup* const Skin = Skins->mSkinToComponentGroupData.Find( mActiveSkinDesc ) )
	{
		TArray<UMeshComponent*> Meshes;
		// The array also holds the outline copies, but their names are generated, so a skin that
		// looks for a template's name does not find them.
		mPreviewActor->GetComponents( Meshes );
		UKRBlueprintFunctionLibrary::ApplySkinDataToMeshArray( Meshes, *Skin );
	}
}

// Builds an actor of plain mesh copies instead of spawning shownClass itself, so none of that
// building's own logic runs for a preview.
void UKRBuildGunStatePaint::SpawnPreviewActor( AKRBuildable& buildable, TSubclassOf<AKRBuildable> shownClass, FFactoryCustomizationData& out_previewData )
{
	// When a material and a skin both ask for an actor, the later one replaces the earlier, so
	// there is one at most.
	DestroyPreviewActor();

	FTransform Transform = buildable.GetActorTransform();
	FActorSpawnParameters Parameters;
	Parameters.Owner = GetBuildGun();
	mPreviewActor = GetWorld()->SpawnActor<AActor>( AActor::StaticClass(), Transform, Parameters );

	// A bare AActor has no root component and so cannot keep the transform that it was spawned
	// with. The root is made here, and the transform is set again further down.
	USceneComponent* const Root = NewObject<USceneComponent>( mPreviewActor );
	Root->SetMobility( EComponentMobility::Movable );
	mPreviewActor->SetRootComponent( Root );
	Root->RegisterComponent();
	KRComponentHelpers::DuplicateComponents(
		shownClass.Get(), Root, KRComponentHelpers::FComponentDuplicator::CreateUObject( this, &ThisClass::SetupComponent ) );
	// This replaces the building's own scale, and the copies follow because they hang from the
	// root. A mesh 400 units wide becomes 404 units wide.
	Transform.SetScale3D( FVector( PaintPreviewScale ) );
	mPreviewActor->SetActorTransform( Transform );

	FFactoryCustomizationData Colors = buildable.GetCustomizationData_Native();
	// The copies take the colours of the building's present customization, but with the default
	// swatch of the class shown. ExchangeForMaterialVariant gives the real variant its default
	// swatch in the same way.
	Colors.SwatchDesc = shownClass.GetDefaultObject()->GetDefaultSwatchCustomizationOverride( this );
	Colors.Initialize( AKRGameState::Get( GetWorld() ), KRCustomDataIndex::NumPerInstance );
	// The colours go to the meshes that exist at this moment, so the components must have been
	// duplicated before.
	ColorPaintPreview( *mPreviewActor, Colors );

	// The caller applies this data to the target itself, so the target is previewed with this
	// material instead of the selected one.
	out_previewData.MaterialDesc = mInvisibleMaterialDescriptor;
}

// Clearing the pointer lets this be called again at any time, as the tick does whenever neither a
// material nor a skin is valid.
void UKRBuildGunStatePaint::DestroyPreviewActor()
{
	if( IsValid( mPreviewActor ) )
	{
		mPreviewActor->Destroy();
	}
	mPreviewActor = nullptr;
}

// Called back for the component templates of the shown class. Each static or skeletal mesh is
// copied twice, once for the outline and once to be seen.
USceneComponent* UKRBuildGunStatePaint::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& socketName )
{
	// Lights, collision shapes and other components without such a mesh are left out of the
	// preview.
	if( !componentTemplate->IsA<UStaticMeshComponent>() && !componentTemplate->IsA<USkeletalMeshComponent>() )
	{
		return nullptr;
	}
	UMeshComponent& Template = *CastChecked<UMeshComponent>( componentTemplate );

	UMeshComponent* const Outline = DuplicateComponent( *attachParent, Template, NAME_None, socketName );
	// The outline copy stays out of the main pass and is still drawn into custom depth, which
	// DuplicateComponent has turned on.
	Outline->SetRenderInMainPass( false );
	if( mHoverProxyMaterial )
	{
		for( int32 Slot = 0; Slot < Outline->GetNumMaterials(); ++Slot )
		{
			Outline->SetMaterial( Slot, UKRFactorySettings::Get()->mDefaultValidPlacementMaterial );
		}
	}

	// The copy that is seen gets the template's name, because a skin finds its meshes by name.
	DuplicateComponent( *attachParent, Template, componentName, socketName );
	return Outline;
}

// Passing the template to NewObject makes the copy start with the template's property values, such
// as its mesh and materials.
UMeshComponent* UKRBuildGunStatePaint::DuplicateComponent(
	USceneComponent& attachParent, UMeshComponent& componentTemplate, FName componentName, FName socketName ) const
{
	UMeshComponent* const Copy = NewObject<UMeshComponent>(
		attachParent.GetOwner(), componentTemplate.GetClass(), componentName, RF_NoFlags, &componentTemplate );
	Copy->SetMobility( EComponentMobility::Movable );
	if( UKRColoredInstanceMeshProxy* const Proxy = Cast<UKRColoredInstanceMeshProxy>( Copy ) )
	{
		Proxy->mBlockInstancing = true;
	}

	// OnHitStatusUpdated empties the disqualifiers and validates the cost before it rebuilds the
	// preview, so this sees the state of the present target. A single disqualifier is enough to
	// choose the second colour.
	const bool CanExchange = mHitStatus.IsMaterialValid && mConstructDisqualifiers.IsEmpty();
	Copy->SetRenderCustomDepth( true );
	Copy->SetCustomDepthStencilValue( static_cast<int32>( CanExchange ? EOutlineColor::OC_HOLOGRAMLINE : EOutlineColor::OC_RED ) );
	// SetupAttachment() is meant for components that are not registered yet, so it comes before
	// the copy is registered as a hologram mesh.
	Copy->SetupAttachment( &attachParent, socketName );
	FHologramHelpers::RegisterAsHologramMesh( *Copy );
	return Copy;
}
