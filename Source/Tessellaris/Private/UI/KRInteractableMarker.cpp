/*
 * Moves a marker along with the actor it tracks and turns its spline mesh towards the player's
 * camera. SetTrackedActor places it at once, and Tick then follows the actor and calls FaceCamera.
 */
#include "UI/KRInteractableMarker.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/SplineMeshComponent.h"
#include "Components/WidgetComponent.h"
#include "Engine/World.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInteractableMarker )

AKRInteractableMarker::AKRInteractableMarker()
{
	PrimaryActorTick.bCanEverTick = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	mIconWidget = CreateDefaultSubobject<UWidgetComponent>( TEXT( "Icon" ) );
	mIconWidget->SetupAttachment( RootComponent );
	mSplineMesh = CreateDefaultSubobject<USplineMeshComponent>( TEXT( "SplineMesh" ) );
	// The mesh is turned and scaled while the game runs, which needs a movable component.
	mSplineMesh->SetMobility( EComponentMobility::Movable );
	mSplineMesh->SetupAttachment( RootComponent );
}

void AKRInteractableMarker::BeginPlay()
{
	Super::BeginPlay();
	// Stays null if the first controller has another class; FaceCamera then does nothing.
	mCachePlayerController = Cast<AKRPlayerController>( GetWorld()->GetFirstPlayerController() );
}

void AKRInteractableMarker::SetTrackedActor( AActor* trackedActor )
{
	mTrackedActor = trackedActor;
	// With null the marker stays where it is, but its scale is reset and OnSetActorTracked still
	// runs.
	if( trackedActor )
	{
		SetActorLocation( trackedActor->GetActorLocation() );
	}
	RootComponent->SetWorldScale3D( FVector::OneVector );
	OnSetActorTracked();
}

void AKRInteractableMarker::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	// Also fails for an actor that is being destroyed, so the marker stops at its last place.
	if( IsValid( mTrackedActor ) )
	{
		SetActorLocation( mTrackedActor->GetActorLocation() );
		FaceCamera();
	}
}

void AKRInteractableMarker::FaceCamera()
{
	const AKRCharacterPlayer* const Character = IsValid( mCachePlayerController ) ? mCachePlayerController->GetPawn<AKRCharacterPlayer>() : nullptr;
	if( !Character )
	{
		return;
	}
	const FVector ToCamera = ( Character->GetCameraComponentWorldLocation() - mSplineMesh->GetComponentLocation() ).GetSafeNormal();
	const FRotator Look = FRotationMatrix::MakeFromX( ToCamera ).Rotator();
	// The mesh keeps its own pitch and takes yaw and roll from the direction to the camera, so it
	// turns without tilting up or down.
	mSplineMesh->SetWorldRotation( FRotator( mSplineMesh->GetComponentRotation().Pitch, Look.Yaw, Look.Roll ) );
	// Only the Y axis follows the desired radius on the screen; the others stay at 1.
	mSplineMesh->SetWorldScale3D( FVector( 1.0, mCachePlayerController->GetScreenBasedObjectRadius( this, mDesiredScreenRadius ), 1.0 ) );
}
