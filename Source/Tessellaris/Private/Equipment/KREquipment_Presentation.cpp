/*
 * Handles how equipment looks and sounds on its holder: visibility, montages with their sounds and
 * camera movement, colours, trinkets and materials. A change of camera mode attaches the item
 * again and refreshes its materials, and passes the change on to the child equipment. Weighted
 * montages are first filtered by what the holder has in his hands and then drawn at random.
 * Materials that a skin or first person replaces are kept in mSwappedOutThirdPersonMaterials, from
 * which each refresh restores them before it chooses again.
 */
#include "Equipment/KREquipment.h"

#include "AkGameplayStatics.h"
#include "Animation/AnimInstance.h"
#include "Animation/AnimMontage.h"
#include "CameraAnimationCameraModifier.h"
#include "Character/KRAnimPlayer.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Equipment/KREquipmentChild.h"
#include "GameFramework/PlayerController.h"
#include "Materials/MaterialInterface.h"

// The filter tags in the montage data must match these three. A tag spelled differently counts as
// unknown, and IsEquipmentMontageTagAllowed lets unknown tags through.
static constexpr const TCHAR* EmptyHandsMontageTag = TEXT( "EquipmentInHand_None" );
static constexpr const TCHAR* OneHandedMontageTag = TEXT( "EquipmentInHand_OneHanded" );
static constexpr const TCHAR* TwoHandedMontageTag = TEXT( "EquipmentInHand_TwoHanded" );

// Animations that aren't listed here, apart from AE_None, count as one-handed, so a new two-handed
// one has to be added.
static bool IsTwoHandedArmAnimation( EArmEquipment animation )
{
	return animation == EArmEquipment::AE_ChainSaw || animation == EArmEquipment::AE_Deroruro || animation == EArmEquipment::AE_Rifle
		|| animation == EArmEquipment::AE_PortableMiner || animation == EArmEquipment::AE_Generic2Hand;
}

static UAnimInstance* FindMainAnimInstance( const AKRCharacterPlayer* character ) { return character ? character->GetMainMesh()->GetAnimInstance() : nullptr; }

/** Posts the sound that a montage has for the camera mode, if it has one. */
template<class MontageType> static void PostMontageSound( const MontageType& montage, bool isFirstPerson, AActor* actor )
{
	// The third-person sound needs both third person and the montage's flag. If the flag is set
	// but that sound is empty, nothing plays; there is no fallback to the shared one.
	if( UAkAudioEvent* const Sound = !isFirstPerson && montage.bSeparate3PAudioEvent ? montage.AudioEvent3P : montage.AudioEvent )
	{
		UAkGameplayStatics::PostEvent( Sound, actor );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Visibility and the camera mode

void AKREquipment::SetEquipmentVisibility_Implementation( bool isVisible )
{
	SetActorHiddenInGame( !isVisible );
	if( IsValid( mChildEquipment ) )
	{
		// The child is a separate actor, so hiding this one isn't relied on to hide it too.
		mChildEquipment->SetEquipmentVisibility( isVisible );
	}
}

ECameraMode AKREquipment::GetInstigatorCameraMode() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	return Character ? Character->GetCameraMode() : ECameraMode::ECM_None;
}

void AKREquipment::OnCameraModeChanged_Implementation( ECameraMode newCameraMode )
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !Character )
	{
		return;
	}
	AttachToMainMesh( *Character );
	UpdateMaterialsFromCameraMode();
	if( IsValid( mChildEquipment ) )
	{
		mChildEquipment->OnCameraModeChanged( newCameraMode );
	}
}

void AKREquipment::OnPostCameraModeChanged_Implementation( ECameraMode newCameraMode )
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// Only first person sets the class; a change to another mode leaves the arms' animation class
	// as it is.
	if( Character && m1PAnimClass && newCameraMode == ECameraMode::ECM_FirstPerson )
	{
		Character->GetMesh1P()->SetAnimInstanceClass( m1PAnimClass );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Montages

void AKREquipment::PlayWeightedEquipmentMontage( const FKRWeightedEquipmentMontageArray& montageArray, FKRWeightedEquipmentMontage& out_playedMontage )
{
	// A copy, because the filtering below removes entries and must leave the equipment's own list
	// whole.
	TArray<FKRWeightedEquipmentMontage> Candidates = montageArray.Montages;
	Candidates.RemoveAll( [ this ]( const FKRWeightedEquipmentMontage& montage ) { return !IsEquipmentMontageAllowed( montage ); } );
	// Checked after the filter, so an exclusive montage that isn't allowed now doesn't push out
	// the ordinary ones.
	if( Candidates.ContainsByPredicate( []( const FKRWeightedEquipmentMontage& montage ) { return montage.Exclusive; } ) )
	{
		Candidates.RemoveAll( []( const FKRWeightedEquipmentMontage& montage ) { return !montage.Exclusive; } );
	}
	// With nothing left to play, out_playedMontage keeps whatever the caller put in it.
	if( Candidates.IsEmpty() )
	{
		return;
	}

	float TotalWeight = 0.f;
	for( const FKRWeightedEquipmentMontage& Candidate : Candidates )
	{
		TotalWeight += Candidate.Weight;
	}
	// Weights of 1 and 3 add up to 4. A random 0.5 draws 2: the running sum is 1 after the first
	// montage, too little, and 4 after the second, which plays. A random 0.2 draws 0.8 and picks
	// the first. If all weights are zero, the first candidate plays.
	const float Drawn = TotalWeight * FMath::FRand();
	float CumulativeWeight = 0.f;
	for( const FKRWeightedEquipmentMontage& Candidate : Candidates )
	{
		CumulativeWeight += Candidate.Weight;
		if( CumulativeWeight >= Drawn )
		{
			out_playedMontage = Candidate;
			PlayEquipmentMontage( Candidate );
			return;
		}
	}
}

void AKREquipment::PlayEquipmentMontage( const FKREquipmentMontage& montage )
{
	UAnimInstance* const CharacterAnimation = FindMainAnimInstance( GetInstigatorCharacter() );
	if( UAnimMontage* const CharacterMontage = GetActiveCharacterAnimMontage( montage ); CharacterMontage && CharacterAnimation )
	{
		CharacterAnimation->Montage_Play( CharacterMontage );
	}
	if( montage.Montage_Equipment )
	{
		for( const USkeletalMeshComponent* const Mesh : TInlineComponentArray<USkeletalMeshComponent*>( this ) )
		{
			const USkeletalMesh* const Asset = Mesh->GetSkeletalMeshAsset();
			// Equipment may have several skeletal meshes; the montage plays only on those that
			// share its skeleton and have an animation instance.
			if( Mesh->GetAnimInstance() && Asset && Asset->GetSkeleton() == montage.Montage_Equipment->GetSkeleton() )
			{
				Mesh->GetAnimInstance()->Montage_Play( montage.Montage_Equipment );
			}
		}
	}
	// Posted even if no montage was played, and on this actor, so that StopCurrentEquipmentMontage
	// can silence it.
	PostMontageSound( montage, IsInstigatorInFirstPerson(), this );
	if( montage.CameraAnim && IsLocalInstigator() )
	{
		PlayCameraAnimation( montage.CameraAnim );
	}
}

void AKREquipment::StopCurrentEquipmentMontage( bool stopSounds )
{
	constexpr float CharacterBlendOutTime = 0.2f;
	for( const USkeletalMeshComponent* const Mesh : TInlineComponentArray<USkeletalMeshComponent*>( this ) )
	{
		if( UAnimInstance* const Animation = Mesh->GetAnimInstance() )
		{
			Animation->StopAllMontages( mMontageBlendOutTime );
		}
	}
	if( UAnimInstance* const CharacterAnimation = FindMainAnimInstance( GetInstigatorCharacter() ) )
	{
		// Stops every montage on the character's main mesh, including those that this equipment
		// didn't start. Its blend time is fixed, while the equipment's own meshes use
		// mMontageBlendOutTime.
		CharacterAnimation->StopAllMontages( CharacterBlendOutTime );
	}
	if( UCameraAnimationCameraModifier* const Modifier = mCameraAnimationHandle.IsValid() ? FindCameraAnimationModifier() : nullptr )
	{
		// True stops the camera animation at once, without blending out.
		Modifier->StopCameraAnimation( mCameraAnimationHandle, true );
	}
	if( stopSounds )
	{
		UAkGameplayStatics::StopActor( this );
	}
}

void AKREquipment::PlayUnEquipMontage()
{
	if( AKRCharacterPlayer* const Character = GetInstigatorCharacter(); IsValid( Character ) )
	{
		// Posted on the character and not on the equipment, so stopping the equipment's sounds
		// doesn't cut it off.
		PostMontageSound( mUnEquipMontage, Character->IsFirstPerson(), Character );
	}
}

UCameraAnimationCameraModifier* AKREquipment::FindCameraAnimationModifier() const
{
	return UCameraAnimationCameraModifier::GetCameraAnimationCameraModifierFromPlayerController( GetInstigatorController<APlayerController>() );
}

void AKREquipment::PlayCameraAnimation( UCameraAnimationSequence* cameraAnimationSequence )
{
	if( !IsInstigatorInFirstPerson() || !GetInstigatorCharacter()->IsLocallyControlled() )
	{
		return;
	}
	if( UCameraAnimationCameraModifier* const Modifier = FindCameraAnimationModifier() )
	{
		// One camera animation runs at a time for this equipment. The old one must be stopped
		// before its handle is overwritten, as nothing else here could reach it afterwards.
		Modifier->StopCameraAnimation( mCameraAnimationHandle, true );
		mCameraAnimationHandle = Modifier->PlayCameraAnimation( cameraAnimationSequence, FCameraAnimationParams() );
	}
}

UAnimMontage* AKREquipment::GetActiveCharacterAnimMontage( const FKREquipmentMontage& montage ) const
{
	return IsInstigatorInFirstPerson() ? montage.Montage_1P : montage.Montage_3P;
}

bool AKREquipment::IsEquipmentMontageAllowed( const FKRWeightedEquipmentMontage& montage ) const
{
	// A montage without a filter is allowed. InvertFilter turns the answer round: with the
	// one-handed tag it then plays unless a one-handed item is held.
	return !montage.Filter || IsEquipmentMontageTagAllowed( montage.FilterMontageTag ) != montage.InvertFilter;
}

bool AKREquipment::IsEquipmentMontageTagAllowed_Implementation( FName montageTag ) const
{
	// Tags outside the list don't restrict anything. For equipment in the arms slot the list is
	// empty, so each tag passes.
	if( !GetAvailableMontageTags_Implementation().Contains( montageTag.ToString() ) )
	{
		return true;
	}
	const EArmEquipment Arms = GetCurrentArmEquipmentAnimation();
	if( Arms == EArmEquipment::AE_None )
	{
		return montageTag == EmptyHandsMontageTag;
	}
	// Of the three tags only one fits at a time: a rifle allows the two-handed tag and refuses the
	// other two.
	return montageTag == ( IsTwoHandedArmAnimation( Arms ) ? TwoHandedMontageTag : OneHandedMontageTag );
}

TArray<FString> AKREquipment::GetAvailableMontageTags_Implementation() const
{
	// The tags describe what the hands hold beside this item, which tells nothing when the item is
	// itself the one in the arms slot.
	if( mEquipmentSlot == EEquipmentSlot::ES_ARMS )
	{
		return {};
	}
	return { EmptyHandsMontageTag, OneHandedMontageTag, TwoHandedMontageTag };
}

EArmEquipment AKREquipment::GetCurrentArmEquipmentAnimation() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( const UKRAnimPlayer* const Animation = Cast<UKRAnimPlayer>( FindMainAnimInstance( Character ) ) )
	{
		// The animation instance has the first say; the item in the arms slot is asked only when
		// the main mesh doesn't run a UKRAnimPlayer.
		return Animation->mArmSlotType;
	}
	const AKREquipment* const Held = Character ? Character->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) : nullptr;
	return Held ? Held->mArmAnimation : EArmEquipment::AE_None;
}

// ---------------------------------------------------------------------------------------------------------------------
// Colours, trinkets and materials

void AKREquipment::ApplyPlayerCustomizationData( const FPlayerCustomizationData& data )
{
	using FTrinket = UKRPlayerTrinketCustomizationDesc;
	UpdatePrimitiveColors( data.PrimaryColor, data.SecondaryColor, data.DetailColor );
	if( const TSubclassOf<FTrinket> Trinket = data.TrinketCustomizationDesc )
	{
		SetupTrinketMeshes( IsLocalInstigator(), FTrinket::GetTrinketChainMesh( Trinket ), FTrinket::GetTrinketChainSocketName( Trinket ),
			FTrinket::GetTrinketMesh( Trinket ), FTrinket::GetTrinketSocketName( Trinket ) );
	}
	// The skin is read from the character's cached customization and not from data, so that cache
	// must already hold the new skin when this runs.
	UpdateMaterialsFromCameraMode();
}

// Does nothing by default; equipment that shows trinkets overrides it.
void AKREquipment::SetupTrinketMeshes_Implementation(
	bool isLocalInstigator, USkeletalMesh* trinketChainMesh, FName trinketChainSocketName, UStaticMesh* trinketMesh, FName trinketSocketName )
{}

void AKREquipment::UpdatePrimitiveColors( FLinearColor primaryColor, FLinearColor secondaryColor, FLinearColor detailColor )
{
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		// Each colour fills three floats, the primary 0 to 2 and the secondary 3 to 5, and alpha
		// is dropped. Materials have to read the same indices.
		Primitive->SetCustomPrimitiveDataVector3( 0, FVector( primaryColor.R, primaryColor.G, primaryColor.B ) );
		Primitive->SetCustomPrimitiveDataVector3( 3, FVector( secondaryColor.R, secondaryColor.G, secondaryColor.B ) );
	}
}

/** Returns the materials of the player's first skin for a class of equipment, by the names of the components that get them. */
static TMap<FName, FFirstPersonMaterialArray> FindSkinMaterials( const AKRCharacterPlayer& character, UClass* equipmentClass )
{
	using FSkin = UKRPlayerEquipmentSkinCustomizationDesc;
	const auto IsSupported = [ equipmentClass ]( const TSubclassOf<FSkin>& skin ) { return FSkin::IsSkinSupportedForEquipment( skin, equipmentClass ); };
	TMap<FName, FFirstPersonMaterialArray> MaterialsByComponent;
	// The first skin in the list that supports the class wins. Without one the map stays empty,
	// which the caller takes as no skin.
	if( const TSubclassOf<FSkin>* const Skin = character.GetCachedPlayerCustomizationData().EquipmentCustomizationDesc.FindByPredicate( IsSupported ) )
	{
		TArray<FName> ComponentNames;
		const TArray<TObjectPtr<UMaterialInterface>> Materials( FSkin::GetSkinMaterial( *Skin, character.IsFirstPerson(), ComponentNames ) );
		for( const FName& Name : ComponentNames )
		{
			// Every component that the skin names receives the same full list of materials.
			MaterialsByComponent.FindOrAdd( Name ).FirstPersonMaterials = Materials;
		}
	}
	return MaterialsByComponent;
}

static void RestoreSwappedOutMaterials( UMeshComponent& mesh, const TMap<FName, FFirstPersonMaterialArray>& swappedOut )
{
	if( const FFirstPersonMaterialArray* const Originals = swappedOut.Find( mesh.GetFName() ) )
	{
		// The position in the list is the material slot. A mesh without an entry has had nothing
		// swapped out and stays as it is.
		for( int32 Slot = 0; Slot < Originals->FirstPersonMaterials.Num(); ++Slot )
		{
			mesh.SetMaterial( Slot, Originals->FirstPersonMaterials[ Slot ] );
		}
	}
}

void AKREquipment::UpdateMaterialsFromCameraMode()
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// A dedicated server draws nothing, so it skips the work.
	if( !Character || GetNetMode() == NM_DedicatedServer )
	{
		return;
	}
	const TMap<FName, FFirstPersonMaterialArray> Skin = FindSkinMaterials( *Character, GetClass() );
	// Restoring before choosing lets a mesh go from a skin to first-person materials, or back,
	// starting from its own materials each time.
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		// A skin swaps the mesh's own materials out as first person does, so that they return when the player gives the skin up.
		RestoreSwappedOutMaterials( *Mesh, mSwappedOutThirdPersonMaterials );
		if( Skin.Contains( Mesh->GetFName() ) )
		{
			// True is passed in either camera mode, because FindSkinMaterials has already picked
			// the materials for the mode. A skin therefore takes precedence over the component's
			// first-person materials.
			KRFirstPersonMaterials::Apply( *Mesh, true, Skin, mSwappedOutThirdPersonMaterials );
		}
		else
		{
			KRFirstPersonMaterials::Apply( *Mesh, Character->IsFirstPerson(), mComponentNameToFirstPersonMaterials, mSwappedOutThirdPersonMaterials );
		}
	}
}

void AKREquipment::AddFirstPersonComponentAndMaterialsEntry( FName componentName, const TArray<UMaterialInterface*>& materials )
{
	// A second call for the same component replaces its list instead of adding to it. The meshes
	// change only at the next UpdateMaterialsFromCameraMode.
	mComponentNameToFirstPersonMaterials.FindOrAdd( componentName ).FirstPersonMaterials = TArray<TObjectPtr<UMaterialInterface>>( materials );
}
