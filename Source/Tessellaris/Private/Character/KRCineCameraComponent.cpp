/*
 * Adds photo focus controls, a debug listing and a delayed self-removal to a cine camera. The
 * Photo functions write the inherited focus settings and aperture, which GetDebugStrings reads
 * back as text. Removal runs on a world timer whose handle is shared by StartDelayedDestruction
 * and StopDelayedDestruction.
 */
#include "Character/KRCineCameraComponent.h"

#include "CollisionQueryParams.h"
#include "Engine/World.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCineCameraComponent )

void UKRCineCameraComponent::Photo_SetManualFocusDistance( float distance )
{
	FocusSettings.FocusMethod = ECameraFocusMethod::Manual;
	FocusSettings.ManualFocusDistance = distance;
}

void UKRCineCameraComponent::Photo_FocusTrackLookedAtObject()
{
	// If the trace meets no actor, the current focus method and tracked actor stay as they are.
	if( FHitResult Hit; TraceForObjects( Hit ) && Hit.GetActor() )
	{
		FocusSettings.FocusMethod = ECameraFocusMethod::Tracking;
		FocusSettings.TrackingFocusSettings.ActorToTrack = Hit.GetActor();
	}
}

void UKRCineCameraComponent::Photo_ResetToDefault()
{
	// Replaces the whole struct, so the tracked actor and manual distance are dropped along with
	// the method.
	FocusSettings = FCameraFocusSettings();
	CurrentAperture = GetDefault<UCineCameraSettings>()->DefaultLensFStop;
}

bool UKRCineCameraComponent::TraceForObjects( FHitResult& out_hit ) const
{
	// At Unreal's default scale of one unit per centimetre, this is one kilometre.
	constexpr double Reach = 100000.0;
	const FVector Start = GetComponentLocation();
	FCollisionQueryParams Params;
	// The camera may sit inside or behind its owner, which would otherwise be hit first.
	Params.AddIgnoredActor( GetOwner() );
	return GetWorld()->LineTraceSingleByChannel( out_hit, Start, Start + GetForwardVector() * Reach, ECC_Visibility, Params );
}

void UKRCineCameraComponent::StartDelayedDestruction()
{
	constexpr float Delay = 10.f;
	UWorld* const World = GetWorld();
	// A repeated call does not extend the wait: calls at 0 and 6 seconds still destroy the
	// component at 10.
	if( World && !World->GetTimerManager().IsTimerActive( mDestructionTimerHandle ) )
	{
		// The weak lambda does not run if the component is gone before the timer fires.
		World->GetTimerManager().SetTimer( mDestructionTimerHandle, FTimerDelegate::CreateWeakLambda( this, [ this ] { DestroyComponent(); } ), Delay, false );
	}
}

void UKRCineCameraComponent::StopDelayedDestruction()
{
	if( UWorld* const World = GetWorld() )
	{
		// Clearing also resets the handle, so a later start waits the full time again.
		World->GetTimerManager().ClearTimer( mDestructionTimerHandle );
	}
}

static FString DescribeCameraLocation( const FVector& location )
{
	return FString::Printf( TEXT( "X=%3.3f Y=%3.3f Z=%3.3f" ), location.X, location.Y, location.Z );
}

static FString DescribeCameraRotation( const FRotator& rotation )
{
	return FString::Printf( TEXT( "P=%f Y=%f R=%f" ), rotation.Pitch, rotation.Yaw, rotation.Roll );
}

void UKRCineCameraComponent::GetDebugStrings( TArray<FString>& out_lines ) const
{
	out_lines.Add( TEXT( "Focus Settings\n" ) );
	out_lines.Add( FString::Printf( TEXT( "Focus method: %d\n" ), int32( FocusSettings.FocusMethod ) ) );
	out_lines.Add( FString::Printf( TEXT( "Manual focus distance: %f\n" ), FocusSettings.ManualFocusDistance ) );
	out_lines.Add( FString::Printf( TEXT( "Selected actor to track: %s\n" ), *GetNameSafe( FocusSettings.TrackingFocusSettings.ActorToTrack.Get() ) ) );
	out_lines.Add( FString::Printf( TEXT( "Current focus distance: %f\n" ), CurrentFocusDistance ) );
	out_lines.Add( FString::Printf( TEXT( "Current aperture: %f\n" ), CurrentAperture ) );
	out_lines.Add( FString::Printf( TEXT( "Location: %s\n" ), *DescribeCameraLocation( GetComponentLocation() ) ) );
	out_lines.Add( FString::Printf( TEXT( "Rotation: %s\n" ), *DescribeCameraRotation( GetComponentRotation() ) ) );
	if( const AActor* const Owner = GetOwner() )
	{
		out_lines.Add( FString::Printf( TEXT( "Outer Location: %s\n" ), *DescribeCameraLocation( Owner->GetActorLocation() ) ) );
		out_lines.Add( FString::Printf( TEXT( "Outer Rotation: %s\n" ), *DescribeCameraRotation( Owner->GetActorRotation() ) ) );
	}
	// The control rotation belongs to the controller, so the line is left out for an owner that is
	// no pawn or has no controller.
	if( const APawn* const Pawn = GetOwner<APawn>(); Pawn && Pawn->GetController() )
	{
		out_lines.Add( FString::Printf( TEXT( "Control Rotation: %s\n" ), *DescribeCameraRotation( Pawn->GetController()->GetControlRotation() ) ) );
	}
}
