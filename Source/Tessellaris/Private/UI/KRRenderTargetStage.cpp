/*
 * Renders the actor's own components into a texture through a scene capture.
 * UpdateRenderedComponents selects what is drawn, SetView or SetPreviewDistance places the camera,
 * and BeginCapture, EndCapture and CaptureOnce control when it draws. With mDynamicRenderTarget
 * set, BeginPlay creates the texture from the stored size and format.
 */
#include "UI/KRRenderTargetStage.h"

#include "Components/SceneCaptureComponent2D.h"
#include "Engine/TextureRenderTarget2D.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRenderTargetStage )

AKRRenderTargetStage::AKRRenderTargetStage()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );

	mSceneCaptureComponent = CreateDefaultSubobject<USceneCaptureComponent2D>( TEXT( "SceneCapture" ) );
	mSceneCaptureComponent->SetupAttachment( RootComponent );
	mSceneCaptureComponent->SetRelativeLocation( FVector( 900.0, 0.0, 800.0 ) );
	mSceneCaptureComponent->SetRelativeRotation( FRotator( -45.0, 180.0, 0.0 ) );
	// Both are off so that drawing is left to BeginCapture and CaptureOnce.
	mSceneCaptureComponent->bCaptureEveryFrame = false;
	mSceneCaptureComponent->bCaptureOnMovement = false;

	mStage = CreateDefaultSubobject<USceneComponent>( TEXT( "Stage" ) );
	mStage->SetupAttachment( RootComponent );
}

void AKRRenderTargetStage::BeginPlay()
{
	Super::BeginPlay();
	if( mDynamicRenderTarget )
	{
		UTextureRenderTarget2D* const RenderTarget = NewObject<UTextureRenderTarget2D>( this, TEXT( "RenderTargetStage" ) );
		mSceneCaptureComponent->TextureTarget = RenderTarget;
		RenderTarget->InitCustomFormat( mDynamicRenderTargetSizeX, mDynamicRenderTargetSizeY, mDynamicPixelFormat, false );
		RenderTarget->ClearColor = FLinearColor::Transparent;
	}
}

void AKRRenderTargetStage::BeginCapture() { mSceneCaptureComponent->bCaptureEveryFrame = true; }

void AKRRenderTargetStage::EndCapture() { mSceneCaptureComponent->bCaptureEveryFrame = false; }

void AKRRenderTargetStage::CaptureOnce() { mSceneCaptureComponent->CaptureScene(); }

void AKRRenderTargetStage::UpdateRenderedComponents()
{
	// The list names components, not the actor, so it has to be rebuilt after components are
	// added.
	mSceneCaptureComponent->ClearShowOnlyComponents();
	mSceneCaptureComponent->ShowOnlyActorComponents( this );
}

UTextureRenderTarget2D* AKRRenderTargetStage::GetRenderTarget() const { return mSceneCaptureComponent->TextureTarget; }

const USceneCaptureComponent2D& AKRRenderTargetStage::GetDefaultCaptureComponent() const
{
	// The archetype keeps the default placement, which SetView and SetPreviewDistance do not
	// change, so their results do not build on earlier calls.
	return *CastChecked<USceneCaptureComponent2D>( mSceneCaptureComponent->GetArchetype() );
}

void AKRRenderTargetStage::SetView( FItemView view )
{
	FRotator Rotation = GetDefaultCaptureComponent().GetRelativeRotation();
	Rotation.Pitch = view.CameraPitch;
	mSceneCaptureComponent->SetRelativeRotation( Rotation );
	// Steps back from FocalOffset against the view direction. With yaw 180, pitch -45 and distance
	// 100, the direction is about (-0.71, 0, -0.71), so the camera stands at FocalOffset plus (71,
	// 0, 71) and looks at it.
	mSceneCaptureComponent->SetRelativeLocation( view.FocalOffset - Rotation.Vector() * view.Distance );
}

void AKRRenderTargetStage::SetPreviewDistance( float distance )
{
	// Keeps the default direction and changes only the length. The constructor's (900, 0, 800) is
	// about 1204 long, so a distance of 600 gives about (448, 0, 399).
	mSceneCaptureComponent->SetRelativeLocation( GetDefaultCaptureComponent().GetRelativeLocation().GetSafeNormal() * distance );
}

void AKRRenderTargetStage::SetRenderTargetSizeAndFormat( uint32 width, uint32 height, EPixelFormat format )
{
	// Stored for BeginPlay, which may not have run yet.
	if( mDynamicRenderTarget )
	{
		mDynamicRenderTargetSizeX = int32( width );
		mDynamicRenderTargetSizeY = int32( height );
		mDynamicPixelFormat = format;
	}
	UTextureRenderTarget2D* const RenderTarget = GetRenderTarget();
	// Initialising a target again discards its picture, so it is done only on a real change.
	if( RenderTarget && ( RenderTarget->SizeX != int32( width ) || RenderTarget->SizeY != int32( height ) || RenderTarget->GetFormat() != format ) )
	{
		RenderTarget->InitCustomFormat( width, height, format, false );
	}
}
