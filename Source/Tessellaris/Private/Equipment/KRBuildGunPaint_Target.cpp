/*
 * Finds out on each tick what the build gun aims at and which parts of the selected customization
 * would change it. UpdateTarget picks the actor, and UpdateHitStatus asks one Judge method per
 * selected part and keeps the results in mHitStatus, from which the shot and the preview are made.
 * Costs, disqualifiers, preview and highlight are refreshed only when the target, the status or
 * the selection has changed. mLastAppliedActor, set by a shot, keeps a target that was just
 * painted from being accepted again until the selection changes. ReleaseTarget undoes what is
 * shown on the target.
 */
#include "Equipment/KRBuildGunPaint.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunTargets.h"
#include "Equipment/KRPaintDisqualifiers.h"
#include "Hologram/HologramHelpers.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPaintDisqualifiers )

static constexpr int32 NoPatternID = 0;
static constexpr int32 NoSkinID = INDEX_NONE;

// A null entry is skipped and subclasses of a listed class count. An empty list therefore allows
// no actor at all.
static bool IsValidBuildableFor( const UKRFactoryCustomizationDescriptor& customization, const AActor& actor )
{
	return customization.mValidBuildables.ContainsByPredicate( [ &actor ]( TSubclassOf<AKRBuildable> valid ) { return valid && actor.IsA( valid ); } );
}

// The old status and target are copied before the update overwrites them, because the comparison
// below decides whether anything is refreshed.
void UKRBuildGunStatePaint::TickState_Implementation( float deltaTime )
{
	if( mCustomizationChanged )
	{
		// A new selection may be applied to the actor that was painted last, so it no longer
		// counts as just painted.
		mLastAppliedActor = nullptr;
	}

	const FHitStatus PreviousStatus = mHitStatus;
	AActor* const PreviousTarget = mCurrentCustomizationTarget;
	UpdateTarget();
	const bool IsAlreadyCustomized = UpdateHitStatus();

	const bool IsNewTarget = mCurrentCustomizationTarget != PreviousTarget;
	if( IsNewTarget || mHitStatus != PreviousStatus || mCustomizationChanged || mPatternRotationChanged )
	{
		OnHitStatusUpdated( IsAlreadyCustomized );
		if( IsNewTarget )
		{
			ClearCustomizationPreview( PreviousTarget );
		}
		// The second case follows a shot: the verdict on the same target turns from valid to
		// already applied, and the highlight must be started again because it is told whether the
		// target can be painted.
		if( IsLocallyControlled() && ( IsNewTarget || ( IsAlreadyCustomized && mCurrentCustomizationTarget == mLastAppliedActor ) ) )
		{
			MoveHighlightFrom( PreviousTarget );
		}
	}

	if( !mHitStatus.IsMaterialValid && !mHitStatus.IsSkinValid )
	{
		DestroyPreviewActor();
	}
	// The flags are cleared only after everything that reads them in this tick, or a change of the
	// selection would be lost.
	mCustomizationChanged = false;
	mPatternRotationChanged = false;
	// The repeat comes last, so that a held shot works with the target and status found in this
	// tick.
	TickPrimaryFireRepeat( deltaTime );
}

// The aimed-at actor is kept even when it cannot be customized, because OnHitStatusUpdated still
// describes it. Only an actor with the colour interface that passes the class filter becomes the
// target.
void UKRBuildGunStatePaint::UpdateTarget()
{
	const FHitResult& Hit = GetBuildGun()->GetHitResult();
	AActor* const Actor = FHologramHelpers::GetHitActor( Hit );
	if( Actor )
	{
		KRBuildGunTargets::MoveInstanceConverter( mInstanceConverterInstigator, Hit.Location );
	}
	mCurrentlyAimedAtActor = Actor;
	const bool IsTarget = Actor && Actor->GetClass()->ImplementsInterface( UKRColorInterface::StaticClass() ) && PassesClassFilter( *Actor );
	mCurrentCustomizationTarget = IsTarget ? Actor : nullptr;
}

// Returns whether any selected part is on the target already, even if another part is valid. With
// the swatch applied and the pattern missing, it returns true while only IsPatternValid is set.
bool UKRBuildGunStatePaint::UpdateHitStatus()
{
	mUsesLocationPaint = false;
	mHitStatus = {};
	if( !mCurrentCustomizationTarget )
	{
		return false;
	}

	bool IsAlreadyCustomized = false;
	const auto IsValidVerdict = [ &IsAlreadyCustomized ]( EVerdict verdict )
	{
		IsAlreadyCustomized |= verdict == EVerdict::AlreadyApplied;
		return verdict == EVerdict::Valid;
	};
	AActor& Target = *mCurrentCustomizationTarget;
	// The null test comes first in each of these lines because the Judge methods use the selected
	// descriptor without testing it.
	mHitStatus.IsSwatchValid = mActiveColorSwatch && IsValidVerdict( JudgeSwatch( Target ) );
	mHitStatus.IsPatternValid = mActivePatternDesc && IsValidVerdict( JudgePattern( Target ) );
	mHitStatus.IsMaterialValid = mActiveMaterialDesc && IsValidVerdict( JudgeMaterial( Target ) );
	mHitStatus.IsSkinValid = mActiveSkinDesc && IsValidVerdict( JudgeSkin( Target ) );
	return IsAlreadyCustomized;
}

// Besides giving a verdict, this records the spot to paint when the target takes its colour by
// location. For such a target no comparison with the present swatch is made.
UKRBuildGunStatePaint::EVerdict UKRBuildGunStatePaint::JudgeSwatch( AActor& target )
{
	if( !IKRColorInterface::Execute_GetCanBeColored( &target ) )
	{
		return EVerdict::Invalid;
	}

	if( IKRColorInterface* const Colorable = Cast<IKRColorInterface>( &target ); Colorable && Colorable->IsColorApplicationDeferred() )
	{
		const FHitResult& Hit = GetBuildGun()->GetHitResult();
		mUsesLocationPaint = true;
		mLocationPaintLocation = Hit.Location;
		const bool CanPaint = Colorable->CanApplyDeferredColorToBuildable( Hit.Location, Hit.Normal, mActiveColorSwatch, GetPlayerController() );
		return CanPaint ? EVerdict::Valid : EVerdict::Invalid;
	}

	const FFactoryCustomizationData Current = IKRColorInterface::Execute_GetCustomizationData( &target );
	if( Current.SwatchDesc != mActiveColorSwatch )
	{
		return EVerdict::Valid;
	}

	// The player may have mixed other colours since the target got the custom swatch.
	const bool IsCustom = mActiveColorSwatch.GetDefaultObject()->ID == UKRFactoryCustomizationDescriptor_Swatch::CustomColorID;
	// A target painted earlier with the custom swatch may be painted again, since its colours may
	// differ from the player's present ones. The one painted last is refused, and so is one that
	// already has the active swatch as its finish.
	const bool CanRepaint = IsCustom && &target != mLastAppliedActor && Current.OverrideColorData.PaintFinish.Get() != mActiveColorSwatch.Get();
	return CanRepaint ? EVerdict::Valid : EVerdict::AlreadyApplied;
}

UKRBuildGunStatePaint::EVerdict UKRBuildGunStatePaint::JudgePattern( AActor& target ) const
{
	const UKRFactoryCustomizationDescriptor_Pattern& Pattern = *mActivePatternDesc.GetDefaultObject();
	if( !IsValidBuildableFor( Pattern, target ) || !IKRColorInterface::Execute_GetCanBeColored( &target )
		|| !IKRColorInterface::Execute_GetCanBePatterned( &target ) )
	{
		return EVerdict::Invalid;
	}

	const FFactoryCustomizationData Current = IKRColorInterface::Execute_GetCustomizationData( &target );
	if( Pattern.ID == NoPatternID )
	{
		// Taking a pattern off makes sense only where there is one. Without one the verdict is
		// invalid and not already applied.
		return Current.PatternDesc ? EVerdict::Valid : EVerdict::Invalid;
	}
	// The rotation counts as well, so the same pattern turned another way is still valid and can
	// be applied again.
	const bool IsApplied = Current.PatternDesc == mActivePatternDesc && Current.PatternRotation == GetRotationRelativeTo( target, mPatternRotation );
	return IsApplied ? EVerdict::AlreadyApplied : EVerdict::Valid;
}

UKRBuildGunStatePaint::EVerdict UKRBuildGunStatePaint::JudgeMaterial( const AActor& target ) const
{
	const UKRFactoryCustomizationDescriptor_Material& Material = *mActiveMaterialDesc.GetDefaultObject();
	// The map is searched for the exact class, so a subclass of a listed building has no variant,
	// although the IsA() test for valid buildables would accept it.
	const bool HasVariant = target.IsA<AKRBuildable>() && Material.mBuildableMap.Contains( target.GetClass() );
	return HasVariant && IsValidBuildableFor( Material, target ) ? EVerdict::Valid : EVerdict::Invalid;
}

// A skin must be listed in the target's own skin data. The one that restores the default look is
// not looked up there, but needs a skin to remove and a target that was not painted last.
UKRBuildGunStatePaint::EVerdict UKRBuildGunStatePaint::JudgeSkin( AActor& target ) const
{
	const UKRFactorySkinActorData* const Skins = IKRColorInterface::Execute_GetFactorySkinClass( &target ).GetDefaultObject();
	if( !Skins )
	{
		return EVerdict::Invalid;
	}

	const TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> CurrentSkin = IKRColorInterface::Execute_GetCustomizationData( &target ).SkinDesc;
	if( mActiveSkinDesc.GetDefaultObject()->ID == NoSkinID )
	{
		return CurrentSkin && &target != mLastAppliedActor ? EVerdict::Valid : EVerdict::Invalid;
	}
	if( CurrentSkin == mActiveSkinDesc )
	{
		return EVerdict::AlreadyApplied;
	}
	return Skins->mSkinToComponentGroupData.Contains( mActiveSkinDesc ) ? EVerdict::Valid : EVerdict::Invalid;
}

// The cost is validated before the preview is rebuilt, because the outline depends on the
// disqualifiers. The one for a target without any valid part is added afterwards, and it tells a
// part already applied from an unsuitable target.
void UKRBuildGunStatePaint::OnHitStatusUpdated( bool isAlreadyCustomized )
{
	mConstructDisqualifiers.Empty();
	ValidateCost();

	const AKRBuildable* const HitBuilding = Cast<AKRBuildable>( mCurrentlyAimedAtActor );
	OnHitStatusChanged(
		KRBuildGunTargets::GetBuiltWithDescriptor( HitBuilding ), mHitStatus.IsSwatchValid, mHitStatus.IsPatternValid, mHitStatus.IsMaterialValid );

	if( IsLocallyControlled() && mCurrentCustomizationTarget )
	{
		RebuildPreview( *mCurrentCustomizationTarget );
		if( !mHitStatus.IsAnyValid() )
		{
			AddConstructDisqualifier( isAlreadyCustomized ? UKRCDCustomizationAlreadyApplied::StaticClass() : UKRCDInvalidCustomizationTarget::StaticClass() );
		}
	}
}

// The old highlight is stopped even if the target is the same, so that it can be started again
// with a new result of CanPaintTarget().
void UKRBuildGunStatePaint::MoveHighlightFrom( AActor* previousTarget )
{
	if( IsValid( previousTarget ) )
	{
		IKRColorInterface::Execute_StopIsAimedAtForColor( previousTarget, GetPlayerCharacter() );
	}

	// The preview actor of a material has an outline of its own, and a spot has none.
	if( mCurrentCustomizationTarget && !mHitStatus.IsMaterialValid && !mUsesLocationPaint )
	{
		IKRColorInterface::Execute_StartIsAimedAtForColor( mCurrentCustomizationTarget, GetPlayerCharacter(), CanPaintTarget() );
	}
}

// Takes the highlight and both kinds of preview off the target. The pointer is cleared last
// because the calls before it still need the actor, and the next tick then treats whatever is hit
// as a new target.
void UKRBuildGunStatePaint::ReleaseTarget()
{
	if( AKRCharacterPlayer* const Player = GetPlayerCharacter(); Player && IsValid( mCurrentCustomizationTarget ) )
	{
		IKRColorInterface::Execute_StopIsAimedAtForColor( mCurrentCustomizationTarget, Player );
	}
	ClearCustomizationPreview( mCurrentCustomizationTarget );
	DestroyPreviewActor();
	mCurrentCustomizationTarget = nullptr;
}
