/*
 * Lets the player pick actors for dismantling, singly or as a pending list, and asks the server to
 * dismantle them on primary fire. On the locally controlled machine each tick finds the aimed at
 * actor, tests it against the mode and the filters, and passes it to SetAimedAtActor or, during
 * multi selection, to AddPendingDismantleActor. Both refresh the refund preview when the selection
 * changes. The single selection and the pending list share one highlight per actor, so code that
 * changes either must respect the other. ClearPendingSelectedActors empties both after a shot, a
 * secondary fire, a mode change and at the end of the state.
 */
#include "Equipment/KRBuildGunDismantle.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRDismantleModeDescriptor.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SphereComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunTargets.h"
#include "HAL/IConsoleManager.h"
#include "Hologram/HologramHelpers.h"
#include "Input/KREnhancedInputComponent.h"
#include "InputActionValue.h"
#include "KRGameplayTags.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Rendering/KROutlineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildGunDismantle )

// The value is read when BeginState_Implementation creates the converter, so a change takes effect
// with the next one that is created.
static TAutoConsoleVariable<float> CVarDismantleInstigatorRadius( TEXT( "KR.Lightweight.DismantleInstigatorRadius" ), 1150.f,
	TEXT( "The radius given to the dismantle instance converter created while in dismantle mode \n" ), ECVF_Scalability );

// Reads the default object of the class, so no instance is made. A null mode, or one of another
// kind, gives null, which callers use as the test for a usable dismantle mode.
static const UKRDismantleModeDescriptor* AsDismantleMode( TSubclassOf<UKRBuildGunModeDescriptor> mode )
{
	return Cast<UKRDismantleModeDescriptor>( mode.GetDefaultObject() );
}

static bool IsRequestedForDismantle( const AActor* actor )
{
	const AKRBuildable* const Buildable = Cast<AKRBuildable>( actor );
	return Buildable && Buildable->IsAboutToBeDismantled();
}

// Gives INDEX_NONE for everything that is not a lightweight temporary, so comparing the indices of
// an ordinary actor with itself always succeeds and only temporaries are really told apart.
static int32 GetLightweightIndexOf( const AActor* actor )
{
	return KRBuildGunTargets::IsLightweightTemporary( actor ) ? CastChecked<AKRBuildable>( actor )->GetLightweightRuntimeIndex() : INDEX_NONE;
}

static void SetQueuedForDismantle( AActor* actor, bool isQueued )
{
	if( AKRBuildable* const Buildable = Cast<AKRBuildable>( actor ) )
	{
		Buildable->SetIsQueuedForDismantle( isQueued );
	}
}

void UKRBuildGunStateDismantle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The server fills this in Server_PeekAtDismantleRefund_Implementation. On a client its
	// arrival runs OnRep_PeekDismantleRefund, which rebuilds the totals.
	DOREPLIFETIME( UKRBuildGunStateDismantle, mPeekDismantleRefund );
}

// --- Life cycle and modes ---

void UKRBuildGunStateDismantle::BeginState_Implementation()
{
	Super::BeginState_Implementation();

	AKRBuildGun* const Gun = GetBuildGun();
	Gun->SetAllowRayWireMeshHit( true );
	CreateBlueprintProxyDetector();
	if( !mInstanceConverterInstigator )
	{
		mInstanceConverterInstigator = KRBuildGunTargets::AddInstanceConverter(
			GetWorld(), CVarDismantleInstigatorRadius.GetValueOnGameThread(), Gun->GetActorTransform() );
	}
}

void UKRBuildGunStateDismantle::EndState_Implementation()
{
	// The selection is cleared first, while the player and the build gun can still be reached to
	// take the highlights and queue marks off the actors.
	ClearPendingSelectedActors();
	SetMultiDismantleState( false );
	SetDismantleClassFilter( nullptr );
	mCurrentlyAimedAtActor = nullptr;
	// Destroying the detector unbinds its overlap events, so EndDetectorOverlap does not run for
	// the proxies still in range. The next call has to remove their boxes.
	DestroyBlueprintProxyDetector();
	ClearBlueprintProxyVisuals();
	KRBuildGunTargets::RemoveInstanceConverter( mInstanceConverterInstigator );

	Super::EndState_Implementation();
}

void UKRBuildGunStateDismantle::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	if( AsDismantleMode( mDefaultDismantleMode ) )
	{
		out_buildModes.Add( mDefaultDismantleMode );
	}

	const AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() );
	// The blueprint mode is offered only once the recipe of the blueprint designer is available.
	// The recipe class is a soft reference and is loaded on the spot if needed.
	if( AsDismantleMode( mBlueprintDismantleMode ) && Recipes
		&& Recipes->IsRecipeAvailable( UKRBlueprintSettings::Get()->mBlueprintDesignerRecipeClass.LoadSynchronous() ) )
	{
		out_buildModes.Add( mBlueprintDismantleMode );
	}
}

TSubclassOf<UKRBuildGunModeDescriptor> UKRBuildGunStateDismantle::GetInitialBuildGunMode_Implementation() const
{
	// EndState_Implementation leaves mCurrentDismantleMode alone, so the player returns to the
	// mode used last. The default serves until a valid mode has been set.
	return AsDismantleMode( mCurrentDismantleMode ) ? mCurrentDismantleMode : mDefaultDismantleMode;
}

void UKRBuildGunStateDismantle::OnBuildGunModeChanged_Implementation( TSubclassOf<UKRBuildGunModeDescriptor> newMode )
{
	mCurrentDismantleMode = newMode.Get();
	if( mBlueprintProxyDetector )
	{
		// The null test matters when mBlueprintDismantleMode is null as well, since two null
		// classes would compare equal and switch the detector on.
		const bool SelectsBlueprints = newMode && newMode == mBlueprintDismantleMode;
		mBlueprintProxyDetector->SetCollisionEnabled( SelectsBlueprints ? ECollisionEnabled::QueryOnly : ECollisionEnabled::NoCollision );
	}
	const UKRDismantleModeDescriptor* const Mode = AsDismantleMode( newMode );
	// The limit has to be set from the new mode before anything is added to the list again. The
	// old selection goes with the old mode, because it may hold actors that the new one would
	// refuse.
	mMaxNumPendingDismantleActors = Mode ? Mode->GetMultiDismantleLimit() : 0;
	ClearPendingSelectedActors();
}

// --- Input ---

void UKRBuildGunStateDismantle::BindInputActions( UKREnhancedInputComponent* inputComponent )
{
	Super::BindInputActions( inputComponent );
	if( !inputComponent )
	{
		return;
	}

	// A key that was held when a widget took the bindings away has not reported its release.
	SetMultiDismantleState( false );

	const FKRGameplayTags::FInputTags& Tags = FKRGameplayTags::Input;
	// Completed is bound besides Triggered so that the release of the key also arrives, with a
	// value of false, and ends the multi selection. Repeated Triggered events do no harm, because
	// SetMultiDismantleState ignores a state that is already set.
	for( const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Completed } )
	{
		inputComponent->BindActionByTag( Tags.Equipment_BuildGun_DismantleState_ToggleMultiSelect, Event, this, &ThisClass::Input_DismantleMultiSelect );
	}
	inputComponent->BindActionByTag(
		Tags.Equipment_BuildGun_DismantleState_SetDismantleFilter, ETriggerEvent::Triggered, this, &ThisClass::Input_SelectBuildingForDismantleFilter );
}

void UKRBuildGunStateDismantle::Input_DismantleMultiSelect( const FInputActionValue& actionValue ) { SetMultiDismantleState( actionValue.Get<bool>() ); }

void UKRBuildGunStateDismantle::Input_SelectBuildingForDismantleFilter( const FInputActionValue& actionValue )
{
	if( actionValue.Get<bool>() )
	{
		// This takes the aimed at actor and not the selected one. While a filter is on, an actor
		// of another class never becomes the selection, so the player could not switch the filter
		// to it. Aiming at nothing dismantlable clears the filter.
		SetDismantleClassFilter( IsDismantlable( mCurrentlyAimedAtActor ) ? mCurrentlyAimedAtActor.Get() : nullptr );
	}
}

void UKRBuildGunStateDismantle::PrimaryFire_Implementation()
{
	Super::PrimaryFire_Implementation();

	ClearStaleDismantleActors();
	// Works on a copy, because PrepareRequestOnClient takes the temporaries out of the array it is
	// given, while ClearPendingSelectedActors below still needs the full list to remove highlights
	// and marks.
	TArray<AActor*> Actors = mPendingDismantleActors;
	// A limit below 1 means that the selected actor may always join. With a limit of 50 and 50
	// actors pending, the selected actor stays out of the request.
	const bool HasRoom = mMaxNumPendingDismantleActors < 1 || !HasReachedMaxNumPendingDismantleActors();
	if( HasRoom && IsSelectedActorCurrent() && !Actors.Contains( mCurrentlySelectedActor ) )
	{
		Actors.Add( mCurrentlySelectedActor );
	}

	if( !Actors.IsEmpty() )
	{
		// With authority no bundles are needed, because the temporaries exist on this machine and
		// go through as actors. A client has to name the lightweights by class and index.
		const TArray<FDismantleLightweightBundle> Bundles = HasAuthority() ? TArray<FDismantleLightweightBundle>() : PrepareRequestOnClient( Actors );
		Server_DismantleActors( Actors, Bundles );
	}
	ClearPendingSelectedActors();
}

void UKRBuildGunStateDismantle::SecondaryFire_Implementation()
{
	Super::SecondaryFire_Implementation();
	ClearPendingSelectedActors();
}

void UKRBuildGunStateDismantle::OnRecipeSampled_Implementation( TSubclassOf<UKRRecipe> recipe ) { GetBuildGun()->GotoBuildState( recipe ); }

bool UKRBuildGunStateDismantle::CanBeginBuildGunDelay() const
{
	// A pending list is enough to start the delay, even when the player aims at nothing. Entries
	// that were destroyed in the meantime do not count.
	return IsSelectedActorCurrent() || mPendingDismantleActors.ContainsByPredicate( []( const AActor* actor ) { return IsValid( actor ); } );
}

void UKRBuildGunStateDismantle::BeginBuildGunDelay()
{
	Super::BeginBuildGunDelay();
	if( IsLocallyControlled() )
	{
		OnStartDismantle();
	}
}

void UKRBuildGunStateDismantle::ResetBuildGunDelay()
{
	// The progress is read before the call to Super, which resets the delay. OnStopDismantle thus
	// answers only a delay that had made progress.
	if( IsLocallyControlled() && GetBuildGunDelayPercentage() > 0.f )
	{
		OnStopDismantle();
	}
	Super::ResetBuildGunDelay();
}

// --- Actors and their children ---

bool UKRBuildGunStateDismantle::IsDismantlable( const AActor* actor ) const
{
	// A client can also name a default object, which has no world.
	return IsValid( actor ) && actor->GetWorld() == GetWorld() && KRBuildGunTargets::HasDismantleInterface( *actor )
		&& !KRBuildGunTargets::IsIdleTemporary( actor );
}

TArray<AActor*> UKRBuildGunStateDismantle::GetDismantlableChildren( const AActor* actor ) const
{
	TArray<AActor*> Children;
	if( IsDismantlable( actor ) )
	{
		// Only one level of children is asked for here. ExpandWithChildren follows the deeper
		// ones.
		IKRDismantleInterface::Execute_GetChildDismantleActors( actor, Children );
		Children.RemoveAll( [ this ]( const AActor* child ) { return !IsDismantlable( child ); } );
	}
	return Children;
}

// Returns the given actors followed by all their descendants, each listed once. Null and
// undismantlable entries are dropped, so callers may pass an empty selection or a list that came
// from a client.
TArray<AActor*> UKRBuildGunStateDismantle::ExpandWithChildren( const TArray<AActor*>& actors ) const
{
	TArray<AActor*> Expanded;
	TSet<const AActor*> Listed;
	const auto Append = [ & ]( const TArray<AActor*>& candidates )
	{
		for( AActor* const Actor : candidates )
		{
			if( IsDismantlable( Actor ) && !Listed.Contains( Actor ) )
			{
				Listed.Add( Actor );
				Expanded.Add( Actor );
			}
		}
	};

	Append( actors );
	// The array grows while it is walked, so children of children are reached too. Starting from
	// A, whose child is B, whose child is C, the passes give A B, then A B C, and the third adds
	// nothing. The set of listed actors also ends the loop when two actors name each other as
	// children.
	for( int32 Index = 0; Index < Expanded.Num(); ++Index )
	{
		Append( GetDismantlableChildren( Expanded[ Index ] ) );
	}
	return Expanded;
}

void UKRBuildGunStateDismantle::SetHighlighted( AActor* actor, bool isHighlighted ) const
{
	AKRCharacterPlayer* const Player = GetPlayerCharacter();
	if( !Player || !IsValid( actor ) )
	{
		return;
	}
	const auto Highlight = isHighlighted ? &IKRDismantleInterface::Execute_StartIsLookedAtForDismantle
										 : &IKRDismantleInterface::Execute_StopIsLookedAtForDismantle;

	// The actor goes first, because a blueprint proxy gives its instances temporaries when it is looked at, and these are children too.
	Highlight( actor, Player );
	for( AActor* const Child : GetDismantlableChildren( actor ) )
	{
		Highlight( Child, Player );
	}
}

// --- Aiming ---

void UKRBuildGunStateDismantle::TickState_Implementation( float deltaTime )
{
	// The selection stands still while the player holds primary fire.
	if( !IsLocallyControlled() || GetBuildGunDelayPercentage() > 0.f )
	{
		return;
	}

	// The raw aim is kept apart from the selection, because the filter input needs the actor even
	// when CanDismantleActor refuses it.
	mCurrentlyAimedAtActor = FindAimedAtActor();
	if( mCurrentlyAimedAtActor )
	{
		// The converter moves only while something is aimed at, so looking into empty space leaves
		// it at the last hit.
		KRBuildGunTargets::MoveInstanceConverter( mInstanceConverterInstigator, GetBuildGun()->GetHitResult().Location );
	}

	if( !CanDismantleActor( mCurrentlyAimedAtActor ) )
	{
		SetAimedAtActor( nullptr );
	}
	else if( mIsMultiDismantleActive && ( mIsMultiDismantleRemoving || !HasReachedMaxNumPendingDismantleActors() ) )
	{
		AddPendingDismantleActor( mCurrentlyAimedAtActor );
	}
	else
	{
		SetAimedAtActor( mCurrentlyAimedAtActor );
	}
}

AActor* UKRBuildGunStateDismantle::FindAimedAtActor() const
{
	// In blueprint mode a hit on a buildable stands for its whole blueprint, and this takes
	// precedence over the parent. Otherwise a part with a parent stands for that parent. Anything
	// else that was hit is returned as it is, and it can be null.
	AActor* const HitActor = FHologramHelpers::GetHitActor( GetBuildGun()->GetHitResult() );
	const AKRBuildable* const Buildable = Cast<AKRBuildable>( HitActor );
	if( Buildable && IsInBlueprintMode() && IsValid( Buildable->GetBlueprintProxy() ) )
	{
		return Buildable->GetBlueprintProxy();
	}
	return Buildable && IsValid( Buildable->GetParentBuildableActor() ) ? Buildable->GetParentBuildableActor() : HitActor;
}

// Decides whether the aim may become a selection. The tests run from the general to the
// particular, and the first one must come first, because the later ones use the actor without
// checking it for null.
bool UKRBuildGunStateDismantle::CanDismantleActor( AActor* actor ) const
{
	if( !IsDismantlable( actor ) )
	{
		return false;
	}
	if( IsInBlueprintMode() )
	{
		AKRBlueprintProxy* const Proxy = Cast<AKRBlueprintProxy>( actor );
		if( !Proxy || ( IsValid( mCurrentDismantleBlueprintFilter ) && Proxy->GetBlueprintDescriptor() != mCurrentDismantleBlueprintFilter ) )
		{
			return false;
		}
	}
	// The class must match exactly, so an actor of a derived class does not pass the filter.
	if( mCurrentDismantleClassFilter && actor->GetClass() != mCurrentDismantleClassFilter )
	{
		return false;
	}
	return !IKRDismantleInterface::Execute_ShouldBlockDismantleSample( actor );
}

void UKRBuildGunStateDismantle::SetAimedAtActor( AActor* actor )
{
	// An actor that is already about to be dismantled counts as no selection, so it cannot be
	// requested twice.
	AActor* const Selected = IsRequestedForDismantle( actor ) ? nullptr : actor;
	// The index is stored before the early return. The pool may give the same temporary to another
	// lightweight, in which case the pointer stays equal while the index changes, and
	// IsSelectedActorCurrent would then refuse the shot.
	mSelectedRuntimeIndex = GetLightweightIndexOf( Selected );
	if( Selected == mCurrentlySelectedActor )
	{
		return;
	}

	// A pending actor keeps its highlight when the aim moves away, since the list still needs it.
	// For the same reason one that is already pending needs no second highlight below.
	if( !mPendingDismantleActors.Contains( mCurrentlySelectedActor ) )
	{
		SetHighlighted( mCurrentlySelectedActor, false );
	}
	mCurrentlySelectedActor = Selected;
	if( !mPendingDismantleActors.Contains( Selected ) )
	{
		SetHighlighted( Selected, true );
	}
	ClearStaleDismantleActors();
	UpdatePeekDismantleRefunds( IsBuildingFree() );
}

bool UKRBuildGunStateDismantle::IsSelectedActorCurrent() const
{
	// While the delay runs, somebody else may remove the lightweight, and the pool may hand its temporary out for another one.
	return IsDismantlable( mCurrentlySelectedActor ) && GetLightweightIndexOf( mCurrentlySelectedActor ) == mSelectedRuntimeIndex;
}

FText UKRBuildGunStateDismantle::GetSelectedActorDisplayName() const
{
	return IsValid( mCurrentlySelectedActor ) ? IKRDismantleInterface::Execute_GetDismantleDisplayName( mCurrentlySelectedActor, GetPlayerCharacter() )
											  : FText::GetEmpty();
}

void UKRBuildGunStateDismantle::SetDismantleClassFilter( AActor* actorToFilter )
{
	UClass* const Class = actorToFilter ? actorToFilter->GetClass() : nullptr;
	AKRBlueprintProxy* const Proxy = Cast<AKRBlueprintProxy>( actorToFilter );
	// In the filter for a blueprint the class alone would match every proxy, so the descriptor is
	// stored beside it and CanDismantleActor compares both.
	UKRBlueprintDescriptor* const Blueprint = Proxy ? Proxy->GetBlueprintDescriptor() : nullptr;

	if( Class != mCurrentDismantleClassFilter || Blueprint != mCurrentDismantleBlueprintFilter )
	{
		mCurrentDismantleClassFilter = Class;
		mCurrentDismantleBlueprintFilter = Blueprint;
		OnDismantleFilterChanged.Broadcast( Class, KRBuildGunTargets::GetBuiltWithDescriptor( actorToFilter ), Blueprint );
	}
	else if( Class )
	{
		// Choosing the same filter again switches it off. The nested call passes null, which
		// differs from the stored class, so it takes the first branch and ends there.
		SetDismantleClassFilter( nullptr );
	}
}

// --- The pending actors ---

void UKRBuildGunStateDismantle::SetMultiDismantleState( bool isActive )
{
	if( mIsMultiDismantleActive != isActive )
	{
		mIsMultiDismantleActive = isActive;
		Internal_OnMultiDismantleStateChanged( isActive );
	}
}

void UKRBuildGunStateDismantle::Internal_OnMultiDismantleStateChanged( bool isActive )
{
	OnMultiDismantleStateChanged.Broadcast( isActive );
	// The actor under the aim at the key press sets the direction for the whole drag. If it is
	// already pending, the drag takes actors out of the list, otherwise it adds them, so crossing
	// an actor twice does not toggle it.
	mIsMultiDismantleRemoving = isActive && mCurrentlySelectedActor && mPendingDismantleActors.Contains( mCurrentlySelectedActor );
}

// Adds the actor or takes it out, depending on the direction of the drag. The actor must not be
// null, because it is dereferenced. TickState_Implementation ensures this by calling
// CanDismantleActor first.
void UKRBuildGunStateDismantle::AddPendingDismantleActor( AActor* actor )
{
	ClearStaleDismantleActors();
	if( !IsLocallyControlled() || IsRequestedForDismantle( actor ) )
	{
		return;
	}

	const bool IsPending = mPendingDismantleActors.Contains( actor );
	if( mIsMultiDismantleRemoving && IsPending )
	{
		RemovePendingActor( *actor );
	}
	else if( !mIsMultiDismantleRemoving && !IsPending && !HasReachedMaxNumPendingDismantleActors() )
	{
		AppendPendingActor( *actor );
	}
	else
	{
		return;
	}

	// The actor now belongs to the list, or has just left it, and its highlight was settled there.
	// Dropping it as the selection keeps the next change of aim from touching that highlight
	// again.
	if( mCurrentlySelectedActor == actor )
	{
		mCurrentlySelectedActor = nullptr;
	}
	OnPendingDismantleActorsChanged.Broadcast();
	UpdatePeekDismantleRefunds( IsBuildingFree() );
}

void UKRBuildGunStateDismantle::AppendPendingActor( AActor& actor )
{
	// The mark has to be set for a temporary in the list, since ClearStaleDismantleActors throws
	// out any temporary that lacks it.
	SetQueuedForDismantle( &actor, true );
	mPendingDismantleActors.Add( &actor );

	AKRCharacterPlayer* const Player = GetPlayerCharacter();
	IKRDismantleInterface::Execute_StartIsLookedAtForDismantle( &actor, Player );
	for( AActor* const Child : GetDismantlableChildren( &actor ) )
	{
		// The children come with their parent, so only the pending actor itself stays highlighted.
		// The outline is then shown again for the whole list.
		IKRDismantleInterface::Execute_StopIsLookedAtForDismantle( Child, Player );
	}

	// A child that has just lost its highlight may be pending itself.
	if( UKROutlineComponent* const Outline = Player->GetOutline() )
	{
		for( AActor* const Pending : mPendingDismantleActors )
		{
			Outline->ShowOutline( Pending, EOutlineColor::OC_DISMANTLE, true, false );
		}
	}
}

void UKRBuildGunStateDismantle::RemovePendingActor( AActor& actor )
{
	SetQueuedForDismantle( &actor, false );
	mPendingDismantleActors.Remove( &actor );
	SetHighlighted( &actor, false );
}

void UKRBuildGunStateDismantle::ClearStaleDismantleActors()
{
	// A temporary loses its mark when somebody else removes its lightweight. The pool may have made it stand for another one since.
	const auto IsStale = []( const AActor* actor )
	{ return !IsValid( actor ) || ( KRBuildGunTargets::IsLightweightTemporary( actor ) && !CastChecked<AKRBuildable>( actor )->GetIsQueuedForDismantle() ); };

	// The stale actors are collected before they are removed, because their highlights still have
	// to be corrected afterwards.
	const TArray<AActor*> Stale = mPendingDismantleActors.FilterByPredicate( IsStale );
	if( Stale.IsEmpty() )
	{
		return;
	}
	mPendingDismantleActors.RemoveAll( IsStale );
	for( AActor* const Actor : Stale )
	{
		// A reused temporary may be the very thing the player is aiming at, in which case it stays
		// highlighted as the selection.
		SetHighlighted( Actor, Actor == mCurrentlySelectedActor );
	}
	OnPendingDismantleActorsChanged.Broadcast();
}

void UKRBuildGunStateDismantle::ClearPendingSelectedActors()
{
	{
		// With authority this flag stops UpdatePeekDismantleRefunds, which SetAimedAtActor can
		// trigger, from working out and announcing totals that are reset a few lines further down.
		const TGuardValue<bool> Clearing( mIsClearingPendingActors, true );
		for( AActor* const Actor : mPendingDismantleActors )
		{
			SetHighlighted( Actor, false );
			SetQueuedForDismantle( Actor, false );
		}
		// The list is emptied before the aim is cleared. Otherwise SetAimedAtActor would take a
		// selected actor that is also pending for one that must keep its highlight.
		mPendingDismantleActors.Empty();
		SetAimedAtActor( nullptr );
		OnPendingDismantleActorsChanged.Broadcast();
	}

	// The replicated refund belongs to the server, so a client resets only the values it computes
	// itself.
	if( HasAuthority() )
	{
		mPeekDismantleRefund = {};
	}
	mHasSelectedFullActors = false;
	mLightweightDismantleRefund = {};
	mTotalDismantleRefund = {};
	OnPeekRefundsChanged.Broadcast( this );
}

TArray<AActor*> UKRBuildGunStateDismantle::GetPendingDismantleActors() const
{
	if( mIsMultiDismantleActive )
	{
		return mPendingDismantleActors;
	}
	return mCurrentlySelectedActor ? TArray<AActor*>{ mCurrentlySelectedActor.Get() } : TArray<AActor*>();
}

int32 UKRBuildGunStateDismantle::GetNumPendingDismantleActors( bool includeAimedAtActor ) const
{
	return mPendingDismantleActors.Num() + ( includeAimedAtActor && mCurrentlySelectedActor ? 1 : 0 );
}

TArray<AActor*> UKRBuildGunStateDismantle::GetSelectionWithChildren() const
{
	TArray<AActor*> Selection = mPendingDismantleActors;
	// The selected actor can be null or already in the list. ExpandWithChildren removes both
	// cases.
	Selection.Add( mCurrentlySelectedActor );
	return ExpandWithChildren( Selection );
}

void UKRBuildGunStateDismantle::GetDismantleDisqualifiers( TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleResults ) const
{
	const TArray<AActor*> Actors = GetSelectionWithChildren();
	for( const AActor* const Actor : Actors )
	{
		if( IKRDismantleInterface::Execute_SupportsDismantleDisqualifiers( Actor ) )
		{
			// Each actor gets the whole selection to judge by, so it can take into account what
			// else would be dismantled with it.
			IKRDismantleInterface::Execute_GetDismantleDisqualifiers( Actor, out_dismantleResults, Actors );
		}
	}
}

bool UKRBuildGunStateDismantle::CanDismantle() const
{
	// A single refusing or invalid actor blocks the whole list, and so does an empty list. Without
	// authority the answer is always false.
	const auto Refuses = []( const AActor* actor ) { return !IsValid( actor ) || !IKRDismantleInterface::Execute_CanDismantle( actor ); };
	return HasAuthority() && !mPendingDismantleActors.IsEmpty() && !mPendingDismantleActors.ContainsByPredicate( Refuses );
}

// --- The boxes around blueprints ---

void UKRBuildGunStateDismantle::CreateBlueprintProxyDetector()
{
	AKRBuildGun* const Gun = GetBuildGun();
	const float RangeOverride = GetBuildGunRangeOverride();

	mBlueprintProxyDetector = NewObject<USphereComponent>( Gun );
	mBlueprintProxyDetector->SetupAttachment( Gun->GetRootComponent() );
	mBlueprintProxyDetector->SetCollisionResponseToAllChannels( ECR_Ignore );
	mBlueprintProxyDetector->SetCollisionResponseToChannel( KRCollisionChannel::BlueprintProxy, ECR_Overlap );
	// An override of 0 or less means there is none, and the sphere then reaches as far as the
	// default range of the gun.
	mBlueprintProxyDetector->SetSphereRadius( RangeOverride > 0.f ? RangeOverride : Gun->GetDefaultBuildGunRange() );
	mBlueprintProxyDetector->OnComponentBeginOverlap.AddDynamic( this, &UKRBuildGunStateDismantle::BeginDetectorOverlap );
	mBlueprintProxyDetector->OnComponentEndOverlap.AddDynamic( this, &UKRBuildGunStateDismantle::EndDetectorOverlap );
	// The sphere starts without collision, and OnBuildGunModeChanged_Implementation turns queries
	// on for the blueprint mode alone. It is set before registration so that no overlap is
	// reported too early.
	mBlueprintProxyDetector->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	mBlueprintProxyDetector->RegisterComponent();
}

void UKRBuildGunStateDismantle::DestroyBlueprintProxyDetector()
{
	if( mBlueprintProxyDetector )
	{
		mBlueprintProxyDetector->OnComponentBeginOverlap.RemoveAll( this );
		mBlueprintProxyDetector->OnComponentEndOverlap.RemoveAll( this );
		mBlueprintProxyDetector->DestroyComponent();
		mBlueprintProxyDetector = nullptr;
	}
}

void UKRBuildGunStateDismantle::BeginDetectorOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent,
	int32 otherBodyIndex, bool fromSweep, const FHitResult& sweepResult )
{
	AKRBlueprintProxy* const Proxy = Cast<AKRBlueprintProxy>( otherActor );
	// Only the local player needs to see the boxes. A proxy that already has one is skipped,
	// because adding another would lose the pointer to the first mesh and leave it in the world.
	if( IsLocallyControlled() && IsValid( Proxy ) && !mBlueprintProxyVisualMeshes.Contains( Proxy ) )
	{
		mBlueprintProxyVisualMeshes.Add( Proxy, KRBuildGunTargets::CreateBoundsMesh( *Proxy ) );
	}
}

void UKRBuildGunStateDismantle::EndDetectorOverlap(
	UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex )
{
	TObjectPtr<UStaticMeshComponent> Visual;
	// If the other actor is no proxy, the cast gives null, which is never a key of the map, so
	// nothing happens.
	if( mBlueprintProxyVisualMeshes.RemoveAndCopyValue( Cast<AKRBlueprintProxy>( otherActor ), Visual ) && IsValid( Visual ) )
	{
		Visual->DestroyComponent();
	}
}

void UKRBuildGunStateDismantle::ClearBlueprintProxyVisuals()
{
	for( const auto& Entry : mBlueprintProxyVisualMeshes )
	{
		if( IsValid( Entry.Value ) )
		{
			Entry.Value->DestroyComponent();
		}
	}
	mBlueprintProxyVisualMeshes.Empty();
}
