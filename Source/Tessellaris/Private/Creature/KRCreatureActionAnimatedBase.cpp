/*
 * Plays montages on the creature's mesh and turns their ends, blend-outs and notifies into events
 * that subclasses override. A start or stop is either local or multicast by the authority, and
 * both ways meet in the _Internal methods. mActiveMontages ties each montage to the instance ID of
 * its latest start on this machine, which tells a stale end from a real one. Notify bindings have
 * to be undone whenever a montage leaves that list, because the notify objects belong to the
 * montage and are shared by all who play it.
 */
#include "Creature/KRCreatureActionAnimatedBase.h"

#include "Animation/AnimInstance.h"
#include "Character/KRAnimNotify.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionAnimatedBase )

/** The seconds in which a montage blends out when the action stops it. */
static constexpr float StoppedMontageBlendOutTime = 0.25f;

// The delegates are bound once and handed over at each start. BindUObject holds the action weakly,
// so a montage that outlives it calls nothing.
UKRCreatureActionAnimatedBase::UKRCreatureActionAnimatedBase()
{
	mMontageEndedDelegate.BindUObject( this, &UKRCreatureActionAnimatedBase::OnMontageEnded );
	mMontageBlendingOutDelegate.BindUObject( this, &UKRCreatureActionAnimatedBase::OnMontageBlendingOutStarted );
}

UAnimInstance* UKRCreatureActionAnimatedBase::FindAnimInstance() const
{
	return mCreature.IsValid() && mCreature->GetMesh() ? mCreature->GetMesh()->GetAnimInstance() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Starting and stopping

bool UKRCreatureActionAnimatedBase::StartActionAnimation( UAnimMontage* montage, bool stopOtherMontages, bool broadcastToClients )
{
	if( !IsValid( montage ) || !mCreature.IsValid() )
	{
		return false;
	}
	// Without an anim instance on this machine the skeletons aren't compared, but a broadcast
	// still goes out to the others.
	if( FindAnimInstance() )
	{
		const USkeletalMesh* const Mesh = mCreature->GetMesh()->GetSkeletalMeshAsset();
		const USkeleton* const Skeleton = Mesh ? Mesh->GetSkeleton() : nullptr;
		if( Skeleton && montage->GetSkeleton() && !Skeleton->IsCompatibleForEditor( montage->GetSkeleton() ) )
		{
			UE_LOG( LogAction, Warning, TEXT( "[%d] %s - %s: Action is trying to play an incompatible montage \"%s\"" ), int32( mCreature->GetNetMode() ),
				*mCreature->GetName(), *GetActionLabel(), *montage->GetName() );
			return false;
		}
	}
	if( !broadcastToClients )
	{
		StartActionAnimation_Internal( montage, stopOtherMontages );
		// True means that the montage was accepted, not that it plays: the internal call returns
		// quietly if there is no anim instance or the montage is empty.
		return true;
	}
	if( HasAuthority() )
	{
		NetMulticast_StartActionAnimation( montage, stopOtherMontages );
	}
	// A client that asks for a broadcast starts nothing and gets false.
	return HasAuthority();
}

void UKRCreatureActionAnimatedBase::NetMulticast_StartActionAnimation_Implementation( UAnimMontage* montage, bool stopOtherMontages )
{
	StartActionAnimation_Internal( montage, stopOtherMontages );
}

void UKRCreatureActionAnimatedBase::StartActionAnimation_Internal( UAnimMontage* montage, bool stopOtherMontages )
{
	UAnimInstance* const Animation = FindAnimInstance();
	if( !Animation || !IsValid( montage ) )
	{
		return;
	}
	// A restart first stops the earlier instance and drops its ID, so the list holds only the
	// newest one.
	if( mActiveMontages.Contains( montage ) )
	{
		StopActionAnimation_Internal( montage );
	}
	// The notifies are bound before playing so that early ones are heard, and unbound again below
	// if no instance results.
	BindAnimNotifyDelegate( montage, true );
	// Even with stopOtherMontages false, the engine stops a montage that plays in the same slot
	// group.
	Animation->Montage_Play( montage, 1.f, EMontagePlayReturnType::MontageLength, 0.f, stopOtherMontages );
	const FAnimMontageInstance* const Instance = Animation->GetActiveInstanceForMontage( montage );
	if( !Instance )
	{
		BindAnimNotifyDelegate( montage, false ); // The montage is empty.
		return;
	}
	mActiveMontages.Add( montage, Instance->GetInstanceID() );
	// Both delegates attach to the active instance of the montage, so they can only be set after
	// Montage_Play.
	Animation->Montage_SetEndDelegate( mMontageEndedDelegate, montage );
	Animation->Montage_SetBlendingOutDelegate( mMontageBlendingOutDelegate, montage );
}

bool UKRCreatureActionAnimatedBase::StopActionAnimation( UAnimMontage* montage, bool broadcastToClients )
{
	// This is the list of the local machine, so a montage that is not running here is not stopped
	// elsewhere either, even with a broadcast.
	if( !montage || !mActiveMontages.Contains( montage ) )
	{
		return false;
	}
	if( !broadcastToClients )
	{
		StopActionAnimation_Internal( montage );
		return true;
	}
	if( HasAuthority() )
	{
		NetMulticast_StopActionAnimation( montage );
	}
	return HasAuthority();
}

void UKRCreatureActionAnimatedBase::NetMulticast_StopActionAnimation_Implementation( UAnimMontage* montage ) { StopActionAnimation_Internal( montage ); }

void UKRCreatureActionAnimatedBase::StopActionAnimation_Internal( UAnimMontage* montage )
{
	// The list is changed first, because the blend-out may start the montage again.
	BindAnimNotifyDelegate( montage, false );
	// With the entry gone, OnMontageEnded ignores the end of this instance, so a montage stopped
	// this way never reaches OnAnimationFinished. Its blend-out is still reported.
	mActiveMontages.Remove( montage );
	UAnimInstance* const Animation = FindAnimInstance();
	if( Animation && montage )
	{
		Animation->Montage_Stop( StoppedMontageBlendOutTime, montage );
	}
}

void UKRCreatureActionAnimatedBase::NetMulticast_CancelActionAnimation_Implementation()
{
	// The list is moved out before the loop, so a callback that starts or stops a montage can't
	// change what is being iterated.
	const TMap<TObjectPtr<UAnimMontage>, int32> Montages = MoveTemp( mActiveMontages );
	mActiveMontages.Empty();
	for( const auto& [ Montage, InstanceID ] : Montages )
	{
		BindAnimNotifyDelegate( Montage, false );
		if( UAnimInstance* const Animation = FindAnimInstance() )
		{
			// Empty delegates replace the action's own. The action still counts as executing at
			// this point, so a reported blend-out could make a subclass start the next montage in
			// the middle of a cancel.
			FOnMontageEnded NoEnd;
			FOnMontageBlendingOutStarted NoBlendOut;
			Animation->Montage_SetEndDelegate( NoEnd, Montage );
			Animation->Montage_SetBlendingOutDelegate( NoBlendOut, Montage );
			Animation->Montage_Stop( StoppedMontageBlendOutTime, Montage );
		}
	}
}

void UKRCreatureActionAnimatedBase::CancelAction_Implementation()
{
	// This comes before the base call because it needs the run to be still executing and the list
	// still filled. Once CleanupAction has emptied the list, there is nothing left to stop.
	if( HasAuthority() && IsActionExecuting() )
	{
		NetMulticast_CancelActionAnimation();
	}
	Super::CancelAction_Implementation();
}

void UKRCreatureActionAnimatedBase::CleanupAction_Implementation( bool success )
{
	Super::CleanupAction_Implementation( success );
	// The montages are released but not stopped: one that is still playing may run out, and its
	// notifies and end no longer reach this action.
	for( const auto& [ Montage, InstanceID ] : mActiveMontages )
	{
		BindAnimNotifyDelegate( Montage, false );
	}
	mActiveMontages.Empty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Events of the montages

bool UKRCreatureActionAnimatedBase::CanReactToMontage() const { return IsActionExecuting() && mCreature.IsValid() && mCreature->IsAliveAndWell(); }

void UKRCreatureActionAnimatedBase::OnMontageEnded( UAnimMontage* montage, bool wasInterrupted )
{
	const int32* const InstanceID = mActiveMontages.Find( montage );
	if( !InstanceID )
	{
		return;
	}
	UAnimInstance* const Animation = FindAnimInstance();
	const FAnimMontageInstance* const Instance = Animation ? Animation->GetMontageInstanceForID( *InstanceID ) : nullptr;
	// If the list holds ID 12 and the end of instance 11 arrives, instance 12 is found alive and
	// the event is dropped. An instance that is blending out is no longer active but still has
	// weight, so it counts as alive too.
	if( Instance && ( Instance->IsActive() || Instance->GetWeight() > 0.f ) )
	{
		return; // This was an earlier instance, and the montage has been started again since.
	}
	BindAnimNotifyDelegate( montage, false );
	// The entry goes before the event, so that OnAnimationFinished can start the same montage
	// again without losing its new entry.
	mActiveMontages.Remove( montage );
	if( CanReactToMontage() )
	{
		OnAnimationFinished( montage, wasInterrupted );
	}
}

void UKRCreatureActionAnimatedBase::OnMontageBlendingOutStarted( UAnimMontage* montage, bool wasInterrupted )
{
	// The list is left as it is, since the montage has not ended yet. A handler that restarts it
	// here goes through the stop in StartActionAnimation_Internal.
	if( CanReactToMontage() )
	{
		OnAnimationBlendingOut( montage, wasInterrupted );
	}
}

void UKRCreatureActionAnimatedBase::OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted ) {}

void UKRCreatureActionAnimatedBase::OnAnimationBlendingOut_Implementation( UAnimMontage* montage, bool wasInterrupted ) {}

// ---------------------------------------------------------------------------------------------------------------------
// Notifies

void UKRCreatureActionAnimatedBase::BindAnimNotifyDelegate( const UAnimMontage* montage, bool bind )
{
	if( !IsValid( montage ) || mAnimNotifyTriggers.IsEmpty() )
	{
		return;
	}
	// Binding and unbinding use the same filter, so mAnimNotifyTriggers must not change while a
	// montage is listed, or a binding would stay behind.
	for( const FAnimNotifyEvent& Event : montage->Notifies )
	{
		UKRAnimNotify* const Notify = Cast<UKRAnimNotify>( Event.Notify );
		const bool IsTrigger = Notify
			&& mAnimNotifyTriggers.ContainsByPredicate( [ Notify ]( const TSubclassOf<UKRAnimNotify>& trigger ) { return trigger && Notify->IsA( trigger ); } );
		if( !IsTrigger )
		{
			continue;
		}
		if( bind )
		{
			Notify->mOnNotifyTriggered.AddUniqueDynamic( this, &UKRCreatureActionAnimatedBase::OnAnimNotify_Internal );
		}
		else
		{
			Notify->mOnNotifyTriggered.RemoveDynamic( this, &UKRCreatureActionAnimatedBase::OnAnimNotify_Internal );
		}
	}
}

void UKRCreatureActionAnimatedBase::OnAnimNotify_Internal( UKRAnimNotify* notify, AActor* owner )
{
	if( !mCreature.IsValid() || owner != mCreature )
	{
		return; // All creatures that play the montage share its notifies.
	}
	if( mActionState == EKRActionState::EAS_RunningMainAction )
	{
		OnAnimNotify( notify );
	}
	else if( HasAuthority() ) // A client that joins during the montage may learn later that the action runs.
	{
		UE_LOG( LogAction, Error, TEXT( "[%d] %s - %s: OnAnimNotify event happened but action is not in RunningMainAction state." ),
			int32( mCreature->GetNetMode() ), *mCreature->GetName(), *GetActionLabel() );
	}
}

void UKRCreatureActionAnimatedBase::OnAnimNotify_Implementation( const UKRAnimNotify* notify ) {}
