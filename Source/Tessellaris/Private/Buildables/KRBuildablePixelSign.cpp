/*
 * Keeps the picture of a pixel sign as a replicated byte array and lets players colour single
 * pixels. A paint shot is turned into a pixel index by its hit location and into a colour by its
 * swatch; the server then writes the bytes and hands the colour to the instance manager, which
 * shows it. Pixels are numbered row by row from column 0 of row 0. BeginPlay fits the array to the
 * grid before the sign is added to the subsystem.
 */
#include "Buildables/KRBuildablePixelSign.h"

#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "GameFramework/PlayerController.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Signs/KRSignSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePixelSign )

void AKRBuildablePixelSign::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePixelSign, mColorArray );
}

void AKRBuildablePixelSign::BeginPlay()
{
	Super::BeginPlay();

	// A save may come from a time when the class had another grid.
	UE_LOG( LogGame, Log, TEXT( "ColorArray Num: %i" ), mColorArray.Num() );
	const FIntPoint Grid = GetGridSize();
	// Surplus bytes are cut off and new ones are zero, which reads as black. Kept bytes stay at
	// their index, not at their place: if the grid grows from 4 to 8 columns, pixel 4 moves from
	// the start of row 1 to column 4 of row 0.
	mColorArray.SetNumZeroed( Grid.X * Grid.Y * BytesPerPixel );

	if( AKRSignSubsystem* const Subsystem = AKRSignSubsystem::Find( this ) )
	{
		Subsystem->AddPixelSign( this );
	}
}

void AKRBuildablePixelSign::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Only the destruction of the sign itself takes it out of the subsystem. For other reasons,
	// such as the end of the level, both the entry and the manager pointer are left alone here.
	if( AKRSignSubsystem* const Subsystem = endPlayReason == EEndPlayReason::Destroyed ? AKRSignSubsystem::Find( this ) : nullptr )
	{
		Subsystem->RemovePixelSign( this );
		mPixelInstanceManager = nullptr;
	}
	Super::EndPlay( endPlayReason );
}

FIntPoint AKRBuildablePixelSign::GetGridSize() const
{
	// Fractions are dropped and negative sizes become 0, so the array size worked out from the
	// grid cannot be negative.
	return FIntPoint( FMath::Max( FMath::TruncToInt32( mPixelDimensions.X ), 0 ), FMath::Max( FMath::TruncToInt32( mPixelDimensions.Y ), 0 ) );
}

int32 AKRBuildablePixelSign::GetIndexOfHitPixel( FVector hitLocation ) const
{
	// Hits on or beyond the rim are pulled into the nearest cell. An empty grid gives 0, which is
	// why the users of the index still check it with IsValidPixel.
	const auto FindCell = [ this ]( double fromEdge, int32 numCells )
	{ return FMath::FloorToInt32( FMath::Max( FMath::Min( fromEdge / mPixelSize, numCells - 1. ), 0. ) ); };

	// A column is centred on its instances, but a row reaches from its instances up to those of the next row.
	const FIntPoint Grid = GetGridSize();
	const FVector Local = GetActorTransform().InverseTransformPosition( hitLocation );
	// With a grid of 4 by 3 and a pixel size of 10, a hit at X -5 and Z 5 gives ( -5 + 20 ) / 10 =
	// 1.5, so column 1, and ( 5 + 10 ) / 10 = 1.5, so row 1. The index is 1 * 4 + 1 = 5.
	const int32 Column = FindCell( Local.X + Grid.X * 0.5f * mPixelSize, Grid.X );
	const int32 Row = FindCell( Local.Z + ( Grid.Y - 1 ) * 0.5f * mPixelSize, Grid.Y );
	return Row * Grid.X + Column;
}

FLinearColor AKRBuildablePixelSign::GetColorOfPixel( int32 index ) const
{
	if( !IsValidPixel( index ) )
	{
		return FLinearColor::Black;
	}
	const uint8* const Bytes = &mColorArray[ index * BytesPerPixel ];
	return FLinearColor( Bytes[ 0 ] / 255.f, Bytes[ 1 ] / 255.f, Bytes[ 2 ] / 255.f );
}

void AKRBuildablePixelSign::SetPixelColor( int32 index, const FLinearColor& color )
{
	if( !IsValidPixel( index ) )
	{
		return;
	}
	uint8* Byte = &mColorArray[ index * BytesPerPixel ];
	// The bytes hold linear values without a gamma curve, and the fraction is cut off: 0.5 becomes
	// 127 and reads back as about 0.498. The loss stays below 1 / 255.
	for( const float Channel : { color.R, color.G, color.B } )
	{
		*Byte++ = static_cast<uint8>( FMath::TruncToInt32( Channel * 255.f ) );
	}
	// A dormant actor does not replicate, so the changed array would not reach the clients without
	// this call.
	FlushNetDormancy();
	if( mPixelInstanceManager )
	{
		mPixelInstanceManager->SetColorDataForPixelIndex( mSignHandle, index, color );
	}
}

void AKRBuildablePixelSign::ShowStoredColors()
{
	// The loop ends at the first index that IsValidPixel rejects, and does nothing while there is
	// no manager.
	for( int32 Index = 0; mPixelInstanceManager && IsValidPixel( Index ); ++Index )
	{
		mPixelInstanceManager->SetColorDataForPixelIndex( mSignHandle, Index, GetColorOfPixel( Index ) );
	}
}

// --- Painting ---

TOptional<FLinearColor> AKRBuildablePixelSign::FindSwatchColor(
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch, const APlayerController* playerController ) const
{
	const int32 Slot = UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( swatch );
	// The custom slot has no colour of its own in the game state; it stands for the colour each
	// player has chosen. The result is unset if the state that holds the colour is not there.
	if( Slot == UKRFactoryCustomizationDescriptor_Swatch::CustomColorID )
	{
		const AKRPlayerState* const PlayerState = playerController ? playerController->GetPlayerState<AKRPlayerState>() : nullptr;
		return PlayerState ? PlayerState->GetCustomColorData().PrimaryColor : TOptional<FLinearColor>();
	}
	const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	return GameState ? GameState->GetBuildingColorDataForSlot( static_cast<uint8>( Slot ) ).PrimaryColor : TOptional<FLinearColor>();
}

bool AKRBuildablePixelSign::CanApplyDeferredColorToBuildable(
	FVector hitLocation, FVector hitNormal, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch, APlayerController* playerController )
{
	// The tolerance covers what a colour loses when it is stored as bytes.
	constexpr float Tolerance = 0.01f;
	const TOptional<FLinearColor> Wanted = FindSwatchColor( swatch, playerController );
	if( !Wanted.IsSet() )
	{
		// A shot whose colour cannot be found is let through, because
		// ApplyDeferredColorToBuildable then uses a random colour.
		return true;
	}
	const FLinearColor Difference = *Wanted - GetColorOfPixel( GetIndexOfHitPixel( hitLocation ) );
	// One channel that differs enough is sufficient. If 0.5 is wanted and 0.498 is stored, the
	// difference of 0.002 counts as already painted and the shot is refused.
	return FMath::Max3( FMath::Abs( Difference.R ), FMath::Abs( Difference.G ), FMath::Abs( Difference.B ) ) > Tolerance;
}

void AKRBuildablePixelSign::ApplyDeferredColorToBuildable(
	FVector hitLocation, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch, APlayerController* playerController )
{
	// The painter's machine waits for the server, too. If it coloured the pixel at once, the answer to an earlier shot would take the colour away for a moment.
	if( !HasAuthority() )
	{
		return;
	}
	// Without a manager the shot is dropped altogether, and the stored bytes stay as they are,
	// too.
	if( !mPixelInstanceManager )
	{
		UE_LOG( LogGame, Log, TEXT( "No Pixel Instance Manager Found!" ) );
		return;
	}
	const TOptional<FLinearColor> Color = FindSwatchColor( swatch, playerController );
	SetPixelColor( GetIndexOfHitPixel( hitLocation ), Color.IsSet() ? *Color : FLinearColor::MakeRandomColor() );
}
