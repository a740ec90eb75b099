#pragma once

#include "Buildables/KRBuildableSignBase.h"
#include "Signs/KRSignPixelInstanceManager.h"
#include "KRBuildablePixelSign.generated.h"

/**
 * A sign whose face is a grid of pixels, which players paint one at a time. The colours are saved, but not replicated.
 *
 * A pixel's index is its row times the number of columns, plus its column. Row 0 is the lowest, and column 0 has the smallest X.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePixelSign : public AKRBuildableSignBase
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRColorInterface
	bool IsColorApplicationDeferred() override { return true; }
	/** Returns false if the hit pixel has the swatch's colour already. */
	bool CanApplyDeferredColorToBuildable(
		FVector hitLocation, FVector hitNormal, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch, APlayerController* playerController ) override;
	void ApplyDeferredColorToBuildable(
		FVector hitLocation, TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch, APlayerController* playerController ) override;

	/** Returns the pixel under a location in the world, or the nearest one at the edge. */
	UFUNCTION( BlueprintPure, Category = "Pixel Sign" )
	int32 GetIndexOfHitPixel( FVector hitLocation ) const;
	/** Returns the stored colour; black for an index outside the grid. */
	UFUNCTION( BlueprintPure, Category = "Pixel Sign" )
	FLinearColor GetColorOfPixel( int32 index ) const;
	/** Shows the colour, and stores each of its channels as a byte. An index outside the grid is ignored. */
	UFUNCTION( BlueprintCallable, Category = "Pixel Sign" )
	void SetPixelColor( int32 index, const FLinearColor& color );
	/** Gives every instance the stored colour of its pixel. */
	void ShowStoredColors();

	/** Returns the number of columns and of rows. */
	FIntPoint GetGridSize() const;
	float GetPixelSize() const { return mPixelSize; }
	const UKRSignPixelInstanceManager::FSignHandle& GetSignHandle() const { return mSignHandle; }
	UKRSignPixelInstanceManager* GetPixelInstanceManager() const { return mPixelInstanceManager; }

private:
	friend class UKRSignPixelInstanceManager;

	static constexpr int32 BytesPerPixel = 3;

	UFUNCTION()
	void OnRep_ColorArray() { ShowStoredColors(); }

	bool IsValidPixel( int32 index ) const { return index >= 0 && index < mColorArray.Num() / BytesPerPixel; }
	/** Returns the primary colour of a swatch. It is unset for the custom swatch without a player, and without a game state. */
	TOptional<FLinearColor> FindSwatchColor( TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> swatch, const APlayerController* playerController ) const;

	UKRSignPixelInstanceManager::FSignHandle mSignHandle;

	UPROPERTY()
	TObjectPtr<UKRSignPixelInstanceManager> mPixelInstanceManager;

	/** The red, green and blue of each pixel. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ColorArray )
	TArray<uint8> mColorArray;

	/** The number of columns and of rows. */
	UPROPERTY( EditDefaultsOnly, Category = "Pixel Sign" )
	FVector2D mPixelDimensions = FVector2D::ZeroVector;

	/** The length of a pixel's edge. */
	UPROPERTY( EditDefaultsOnly, Category = "Pixel Sign" )
	float mPixelSize = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Pixel Sign" )
	TObjectPtr<UStaticMesh> mPixelMesh;
};
