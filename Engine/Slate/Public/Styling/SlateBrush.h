#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "SlateBrush.generated.h"

UENUM(BlueprintType)
enum class ESlateBrushDrawType : uint8
{
	NoDrawType,
	Box,
	Border,
	Image,
	RoundedBox,
};

/** The edge of a rounded box. */
USTRUCT(BlueprintType)
struct SLATE_API FSlateBrushOutlineSettings
{
	GENERATED_BODY()

	/** The radii of the corners, clockwise from the top left. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Brush)
	FVector4 CornerRadii = FVector4(0.0, 0.0, 0.0, 0.0);
};

/** A picture of the user interface, and how it is drawn. */
USTRUCT(BlueprintType)
struct SLATE_API FSlateBrush
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Brush)
	FVector2D ImageSize = FVector2D(32.0, 32.0);

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Brush)
	FLinearColor TintColor = FLinearColor::White;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Brush)
	ESlateBrushDrawType DrawAs = ESlateBrushDrawType::Image;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Brush)
	FSlateBrushOutlineSettings OutlineSettings;

	UObject* GetResourceObject() const { return ResourceObject; }
	void SetResourceObject(UObject* InResourceObject) { ResourceObject = InResourceObject; }

private:
	/** A texture or a material. */
	UPROPERTY(EditAnywhere, Category=Brush)
	TObjectPtr<UObject> ResourceObject;
};
