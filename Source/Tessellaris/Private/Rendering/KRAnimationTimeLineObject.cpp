/*
 * Decides when timeline entries play on a mesh, and plays them. TryFireNotify checks one entry
 * against the current distance and time, then calls its Fire or Deactivate. Entries that fire once
 * start their effect and leave it to end by itself, while animated ones are fired again on later
 * calls to follow their curves. Components that must be found again live in maps on the mesh under
 * the entry's object name. The curves are filled by SetCurveInfoAtTime and thinned by
 * ResampleCurve.
 */
#include "Rendering/KRAnimationTimeLineObject.h"

#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Kismet/GameplayStatics.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRColoredVTXAnimMesh.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimationTimeLineObject )

void UKRAnimationTimeLineEntryBase::TryFireNotify(
	const float& Distance, const float& Time, const float& DeltaTime, UKRColoredVTXAnimMesh* Mesh, const UKRAnimationTimeLineEntryBase* Entry, bool bFlag )
{
	// A maximum of 0 means no distance limit, and the minimum is then ignored too. Otherwise the
	// minimum is inside the range and the maximum is outside.
	const bool IsInRange = Entry->MaximumDistance == 0.f || ( Entry->MaximumDistance > Distance && Distance >= Entry->MinimumDistance );
	const bool HasBegun = IsInRange && Entry->NotifyTriggerTime < Time;
	if( Entry->IsInstantNotify() )
	{
		// The window includes its start but not its end, so adjoining frames never both fire. With
		// a trigger at 1.0 and steps of 0.25, time 1.0 is too early, 1.25 fires and 1.5 is too
		// late.
		if( HasBegun && Time - DeltaTime <= Entry->NotifyTriggerTime )
		{
			Entry->Fire( Mesh, Time, bFlag );
		}
	}
	else if( HasBegun && Time <= Entry->EndTime )
	{
		Entry->Fire( Mesh, Time, bFlag );
	}
	else
	{
		// This also runs before the start and on each call after the end, so Deactivate must cope
		// with having nothing to stop.
		Entry->Deactivate( Mesh );
	}
}

// --- Effects that fire once ---

void UKRAnimationTimeLineSFXEntry::Fire( UKRColoredVTXAnimMesh* Mesh, float Time, bool bFlag ) const
{
	if( !FAkAudioDevice::Get() )
	{
		return;
	}
	TObjectPtr<UAkComponent>& Sound = Mesh->mSpawnedAkSoundComponents.FindOrAdd( GetFName() );
	if( !IsValid( Sound ) )
	{
		const FVector Location = Mesh->GetComponentTransform().TransformPosition( LocalTransform.GetLocation() );
		// Auto-post is off because the event is posted below, for new and reused components alike;
		// otherwise a new one would play it twice.
		Sound = UAkGameplayStatics::SpawnAkComponentAtLocation( Mesh, AudioEvent, Location, FRotator::ZeroRotator, false, true );
		if( !Sound )
		{
			return;
		}
		Sound->AttachToComponent( Mesh, FAttachmentTransformRules::KeepWorldTransform );
	}
	Sound->PostAkEvent( AudioEvent );
}

void UKRAnimationTimeLineVFXEntry::Fire( UKRColoredVTXAnimMesh* Mesh, float Time, bool bFlag ) const
{
	UGameplayStatics::SpawnEmitterAttached( PSSystem, Mesh, NAME_None, LocalTransform.GetLocation(), LocalTransform.Rotator(), LocalTransform.GetScale3D(),
		EAttachLocation::KeepRelativeOffset, true );
}

// --- Effects that move ---

FTransform UKRAnimationTimeLineAnimatedEntry::GetTransformAtTime( float Time ) const
{
	// FRotator takes pitch, yaw, roll, so the curve named Roll supplies the pitch and the one
	// named Pitch the roll. SetCurveInfoAtTime stores them crossed in the same way; change both
	// together or existing curves turn about the wrong axes.
	const FRotator Rotation( RotationCurvesRoll.Eval( Time ), RotationCurvesYaw.Eval( Time ), RotationCurvesPitch.Eval( Time ) );
	return FTransform( Rotation, FVector( FloatCurvesX.Eval( Time ), FloatCurvesY.Eval( Time ), FloatCurvesZ.Eval( Time ) ) );
}

void UKRAnimationTimeLineAnimatedEntry::SetCurveInfoAtTime( float Time, FVector Location, FRotator Rotation )
{
	FloatCurvesX.UpdateOrAddKey( Time, static_cast<float>( Location.X ) );
	FloatCurvesY.UpdateOrAddKey( Time, static_cast<float>( Location.Y ) );
	FloatCurvesZ.UpdateOrAddKey( Time, static_cast<float>( Location.Z ) );
	RotationCurvesRoll.UpdateOrAddKey( Time, static_cast<float>( Rotation.Pitch ) );
	RotationCurvesYaw.UpdateOrAddKey( Time, static_cast<float>( Rotation.Yaw ) );
	RotationCurvesPitch.UpdateOrAddKey( Time, static_cast<float>( Rotation.Roll ) );
}

/** Removes each inner key whose value the curve still has, within the tolerance, when the key is gone. */
static void RemoveRedundantCurveKeys( FRichCurve& curve, float tolerance )
{
	// Going backwards keeps the lower indices valid after a removal. The first and last keys stay,
	// and curves with fewer than three keys are left alone.
	for( int32 Index = curve.GetNumKeys() - 2; Index > 0; --Index )
	{
		TArray<FRichCurveKey> Others = curve.GetCopyOfKeys();
		const FRichCurveKey Key = Others[ Index ];
		Others.RemoveAt( Index );
		FRichCurve Shorter = curve;
		Shorter.SetKeys( Others );
		// With linear keys 0, 10.3 and 20 at times 0, 1 and 2, the curve without the middle key
		// gives 10 there. The difference of 0.3 is within 0.5, so the key goes.
		if( FMath::Abs( Shorter.Eval( Key.Time ) - Key.Value ) <= tolerance )
		{
			curve = Shorter;
		}
	}
}

void UKRAnimationTimeLineAnimatedEntry::ResampleCurve()
{
	constexpr float Tolerance = 0.5f;
	for( FRichCurve* const Curve : { &FloatCurvesX, &FloatCurvesY, &FloatCurvesZ, &RotationCurvesRoll, &RotationCurvesYaw, &RotationCurvesPitch } )
	{
		RemoveRedundantCurveKeys( *Curve, Tolerance );
	}
}

void UKRAnimationTimeLineAnimatedVFXEntry::Fire( UKRColoredVTXAnimMesh* Mesh, float Time, bool bFlag ) const
{
	const FTransform Place = GetTransformAtTime( Time );
	TObjectPtr<UParticleSystemComponent>& Effect = Mesh->mSpawnedParticleEffects.FindOrAdd( GetFName() );
	if( !IsValid( Effect ) )
	{
		Effect = UGameplayStatics::SpawnEmitterAttached(
			PSSystem, Mesh, NAME_None, Place.GetLocation(), Place.Rotator(), Place.GetScale3D(), EAttachLocation::KeepRelativeOffset, false );
		return;
	}
	if( !Effect->IsActive() )
	{
		Effect->Activate( true );
	}
	Effect->SetWorldTransform( Place * Mesh->GetComponentTransform() );
}

void UKRAnimationTimeLineAnimatedVFXEntry::Deactivate( UKRColoredVTXAnimMesh* Mesh ) const
{
	// The map keeps its entry after the destruction, so repeated calls must skip a component that
	// is no longer valid.
	if( UParticleSystemComponent* const Effect = Mesh->mSpawnedParticleEffects.FindRef( GetFName() ); IsValid( Effect ) )
	{
		Effect->DestroyComponent( false );
	}
}
