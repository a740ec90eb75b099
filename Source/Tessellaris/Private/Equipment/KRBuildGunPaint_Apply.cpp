/*
 * Turns a press of primary fire into paint on the actor that the build gun hits, and settles the
 * cost on the server. PrimaryFire makes the same tests on a client and with authority, but only
 * authority goes on to Server_ExecutePaint. There the customization is either written to the actor
 * or carried over to a new building that takes the old one's place, what was replaced is refunded,
 * and the cost is paid last. Which parts get painted follows from mHitStatus, so the tick has to
 * have judged the target before a shot is made.
 */
#include "Equipment/KRBuildGunPaint.h"

#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunTargets.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Hologram/HologramHelpers.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"

namespace
{
	/** The seconds for which primary fire must be held before it repeats. */
	constexpr float PaintRepeatDelay = 0.1f;

	/** Returns the descriptors of a customization in the order swatch, pattern, material, skin, without those that it lacks. */
	TArray<UClass*> GetCustomizationDescriptors( const FFactoryCustomizationData& data )
	{
		TArray<UClass*> Descriptors = { data.SwatchDesc.Get(), data.PatternDesc.Get(), data.MaterialDesc.Get(), data.SkinDesc.Get() };
		// Remove() drops every null and keeps the order of the rest, so a swatch with a skin gives
		// { swatch, skin }. Callers rely on that order when they compare two lists or take the
		// last entry.
		Descriptors.Remove( nullptr );
		return Descriptors;
	}

	// Compares the descriptors, the override colours and the pattern rotation. Members such as
	// Data and NeedsSkinUpdate are left out, so two customizations can be equal here although only
	// one has been initialized.
	bool HaveSameLook( const FFactoryCustomizationData& first, const FFactoryCustomizationData& second )
	{
		return GetCustomizationDescriptors( first ) == GetCustomizationDescriptors( second ) && first.OverrideColorData == second.OverrideColorData
			&& first.PatternRotation == second.PatternRotation;
	}
}

// --- Primary fire ---

void UKRBuildGunStatePaint::PrimaryFire_Implementation()
{
	Super::PrimaryFire_Implementation();

	if( CanPaintTarget() )
	{
		AActor* const Actor = FHologramHelpers::GetHitActor( GetBuildGun()->GetHitResult() );
		if( !Actor || !PassesClassFilter( *Actor ) )
		{
			return;
		}
		if( CanPaintHitActor( *Actor ) )
		{
			PaintHitActor( *Actor );
		}
	}
	else if( !mIsPrimaryFireHeld && IsLocallyControlled() )
	{
		// The held flag is still unset during the first shot of a press, so a failure is reported
		// once and not again by each repeat.
		OnApplyCustomizationFailed();
	}

	// This comes after the shot because the branch above uses the flag to recognise a new press.
	// Repeats find it set and leave the timer alone.
	if( !mIsPrimaryFireHeld )
	{
		mIsPrimaryFireHeld = true;
		mPrimaryFireRepeatTimer = PaintRepeatDelay;
	}
}

bool UKRBuildGunStatePaint::CanPaintHitActor( const AActor& actor ) const
{
	// The class is asked for the interface because that also finds actors that implement it in
	// Blueprint, for which a native cast gives null.
	return GetBuildGun()->GetHitResult().bBlockingHit && actor.GetClass()->ImplementsInterface( UKRColorInterface::StaticClass() ) && HasLivingPlayer();
}

void UKRBuildGunStatePaint::PrimaryFireRelease_Implementation() { StopRepeatingPrimaryFire(); }

// Ends the repeat. The next shot then counts as a new press, which arms the timer and may report a
// failure again.
void UKRBuildGunStatePaint::StopRepeatingPrimaryFire()
{
	mIsPrimaryFireHeld = false;
	mPrimaryFireRepeatTimer = 0.f;
}

void UKRBuildGunStatePaint::TickPrimaryFireRepeat( float deltaTime )
{
	if( !mIsPrimaryFireHeld || !IsLocallyControlled() )
	{
		return;
	}
	// The timer is not armed again while fire is held, so the delay applies once and each later
	// tick fires. With ticks of 0.04 s it goes from 0.1 to 0.06, 0.02 and -0.02, so the third tick
	// fires, and so does every one after it until the release.
	mPrimaryFireRepeatTimer -= deltaTime;
	if( mPrimaryFireRepeatTimer <= 0.f )
	{
		PrimaryFire();
		// On a client PrimaryFire() does not reach Server_ExecutePaint, so the server is asked to
		// fire as well. With authority the call above has done the work already, and a second one
		// would repeat it.
		if( !HasAuthority() )
		{
			Server_ExecutePrimaryFire();
		}
	}
}

void UKRBuildGunStatePaint::Server_ExecutePrimaryFire_Implementation()
{
	// The call is unreliable, so it can arrive after the player has left the state.
	if( HasAuthority() && IsActive() )
	{
		PrimaryFire();
	}
}

// Fills in only the parts that mHitStatus marks as valid and leaves the other descriptors null. If
// the target already has the active swatch but not the active pattern, the result holds the
// pattern alone.
FFactoryCustomizationData UKRBuildGunStatePaint::MakeCustomizationFor( AActor& actor ) const
{
	FFactoryCustomizationData Data;
	if( mHitStatus.IsSwatchValid )
	{
		Data.SwatchDesc = mActiveColorSwatch;
		const AKRPlayerState* const PlayerState = GetPlayerState();
		if( PlayerState && mActiveColorSwatch.GetDefaultObject()->ID == UKRFactoryCustomizationDescriptor_Swatch::CustomColorID )
		{
			Data.OverrideColorData = PlayerState->GetCustomColorData();
		}
		// This has to follow the copy of the player's colours, which replaces the whole of
		// OverrideColorData and would wipe out the finish.
		if( mActiveColorSwatch->IsChildOf<UKRFactoryCustomizationDescriptor_PaintFinish>() )
		{
			Data.OverrideColorData.PaintFinish = mActiveColorSwatch.Get();
		}
	}
	if( mHitStatus.IsPatternValid )
	{
		Data.PatternDesc = mActivePatternDesc;
		// The rotation is worked out for this one actor, so a customization made for one target
		// must not be reused for another.
		Data.PatternRotation = AlignPatternRotationWithActor( &actor, mPatternRotation );
	}
	if( mHitStatus.IsMaterialValid )
	{
		Data.MaterialDesc = mActiveMaterialDesc;
	}
	if( mHitStatus.IsSkinValid )
	{
		Data.SkinDesc = mActiveSkinDesc;
	}
	return Data;
}

void UKRBuildGunStatePaint::PaintHitActor( AActor& actor )
{
	const FFactoryCustomizationData Customization = MakeCustomizationFor( actor );
	// The cast gives null for an actor that implements the interface only in Blueprint, hence the
	// test before the spot is painted.
	IKRColorInterface* const Colorable = Cast<IKRColorInterface>( &actor );
	if( PaintsOnlySpot() && Colorable )
	{
		Colorable->ApplyDeferredColorToBuildable( mLocationPaintLocation, mActiveColorSwatch, GetPlayerController() );
	}
	else if( HasAuthority() )
	{
		Server_ExecutePaint( EPaintMode::EPM_Single, Customization, &actor );
	}

	if( IsLocallyControlled() )
	{
		// JudgeSwatch and JudgeSkin read this so that an actor that was just painted is not at
		// once accepted again.
		mLastAppliedActor = &actor;
		// The last descriptor stands for the whole shot, so a pattern wins over a swatch and a
		// skin over both. Last() needs a list that is not empty.
		OnApplyCustomization( GetCustomizationDescriptors( Customization ).Last() );
	}
}

// --- On the server ---

bool UKRBuildGunStatePaint::WouldPrimaryFirePaint( AActor& actor, const FFactoryCustomizationData& customization ) const
{
	// Repeats the tests of PrimaryFire against this machine's own hit result and selection. The
	// customization passed in must look like the one that this state would make itself. Spots are
	// refused because PaintHitActor colours them without this path.
	return IsActive() && CanPaintTarget() && &actor == FHologramHelpers::GetHitActor( GetBuildGun()->GetHitResult() ) && PassesClassFilter( actor )
		&& CanPaintHitActor( actor ) && !PaintsOnlySpot() && HaveSameLook( customization, MakeCustomizationFor( actor ) );
}

// The order of the tests matters: the cast turns away a null actor before the later ones
// dereference it.
void UKRBuildGunStatePaint::Server_ExecutePaint_Implementation( EPaintMode mode, FFactoryCustomizationData customizationData, AActor* hitActor )
{
	// Several shots can arrive in one frame, so what the last tick found out about the target and the cost may no longer hold.
	if( !Cast<IKRColorInterface>( hitActor ) || KRBuildGunTargets::IsGone( *hitActor ) || !WouldPrimaryFirePaint( *hitActor, customizationData )
		|| !CanAffordCustomization() )
	{
		return;
	}
	// Only the look has been compared, and a client can fill the other members with anything.
	FFactoryCustomizationData Customization = MakeCustomizationFor( *hitActor );
	if( const AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		Customization.Initialize( GameState );
	}

	// A valid material takes precedence and replaces the building, taking a valid swatch, pattern
	// or skin along in the same customization. Both calls return false when nothing is to be paid
	// for, and payment waits until the change has been made.
	const bool MustPay = mHitStatus.IsMaterialValid ? ExchangeForMaterialVariant( *CastChecked<AKRBuildable>( hitActor ), Customization )
													: mode == EPaintMode::EPM_Single && ApplyCustomization( *hitActor, Customization );
	if( MustPay )
	{
		UKRInventoryLibrary::PayCost( *GetPlayerInventory(), GetCustomizationCost() );
	}
}

// Paints the actor and returns whether that has to be paid for. Combined is the look that results
// from laying the new parts over the present one. It serves for the comparisons and the refund,
// while the actor is handed only the new parts.
bool UKRBuildGunStatePaint::ApplyCustomization( AActor& actor, const FFactoryCustomizationData& customization )
{
	const FFactoryCustomizationData Current = IKRColorInterface::Execute_GetCustomizationData( &actor );
	FFactoryCustomizationData Combined = Current;
	Combined.InlineCombine( customization );
	if( HaveSameLook( Current, Combined ) )
	{
		return false;
	}

	AKRBuildable* const Buildable = Cast<AKRBuildable>( &actor );
	UClass* const BuiltWithRecipe = Buildable ? Buildable->GetBuiltWithRecipe().Get() : nullptr;
	RefundReplaced( actor, FFactoryCustomizationData::GetCustomizationRefunds( GetWorld(), Current, &Combined, BuiltWithRecipe ) );
	if( Buildable )
	{
		Buildable->SetIsPaintedByBuildGun( true );
	}
	Cast<IKRColorInterface>( &actor )->SetCustomizationData_Native( customization, false );

	// A pattern that was only turned, or a custom colour that was only mixed anew, has been paid for already and is refunded only once.
	return GetCustomizationDescriptors( Current ) != GetCustomizationDescriptors( Combined );
}

// Replaces the building with the one that the material lists for its class, and returns whether
// that happened. The early returns come before any refund or dismantling, so a failure leaves the
// old building standing and costs nothing.
bool UKRBuildGunStatePaint::ExchangeForMaterialVariant( AKRBuildable& buildable, const FFactoryCustomizationData& customization )
{
	const UKRFactoryCustomizationDescriptor_Material* const Material = customization.MaterialDesc.GetDefaultObject();
	UClass* const Recipe = Material ? Material->mBuildableMap.FindRef( buildable.GetClass() ).Get() : nullptr;
	const TSubclassOf<AKRBuildable> VariantClass = AKRBuildable::GetBuildableClassFromRecipe( Recipe );
	AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() );
	if( !VariantClass || VariantClass == buildable.GetClass() || !Buildables )
	{
		return false;
	}

	const FTransform Transform = IAbstractInstanceInterface::Execute_GetLightweightInstanceActorTransform( &buildable );
	AKRBuildable* const Variant = Buildables->BeginSpawnBuildable( VariantClass, Transform );
	if( !Variant )
	{
		return false;
	}

	const FFactoryCustomizationData Current = buildable.GetCustomizationData_Native();
	FFactoryCustomizationData Combined = Current;
	Combined.InlineCombine( customization );
	// Set after the combination, so that the variant's default swatch wins over both the old and
	// the newly chosen one.
	Combined.SwatchDesc = Variant->GetDefaultSwatchCustomizationOverride( this );

	// The owner, recipe, blueprint proxy, customization and designer are all set before
	// FinishSpawning, so the variant has them when its construction completes.
	Variant->SetOwner( GetBuildGun() );
	Variant->SetBuiltWithRecipe( Recipe );
	Variant->SetBlueprintProxy( buildable.GetBlueprintProxy() );
	Variant->SetCustomizationDataLightweightNoApply( Combined, true );
	if( AKRBuildableBlueprintDesigner* const Designer = buildable.GetBlueprintDesigner(); IsValid( Designer ) )
	{
		Variant->SetInsideBlueprintDesigner( Designer );
		Designer->OnBuildableConstructedInsideDesigner( Variant );
	}
	Variant->FinishSpawning( Transform );

	// Two things are given back: the customization parts that are lost and what the old building's
	// recipe had cost. Both are read from the old building, so it is dismantled only afterwards.
	RefundReplaced( buildable, FFactoryCustomizationData::GetCustomizationRefunds( GetWorld(), Current, &Combined, buildable.GetBuiltWithRecipe() ) );
	RefundReplaced( buildable, KRBuildGunTargets::GetRecipeRefund( buildable.GetBuiltWithRecipe() ) );
	Buildables->ClearCustomizationPreviewNoApply( &buildable );
	IKRDismantleInterface::Execute_Dismantle( &buildable );
	return true;
}

// Gives nothing while building is free, since items would otherwise be gained from something that
// had cost none.
void UKRBuildGunStatePaint::RefundReplaced( AActor& actor, const TArray<FInventoryStack>& refund ) const
{
	if( !refund.IsEmpty() && !IsBuildingFree() )
	{
		GiveRefund( actor, refund );
	}
}
