#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "SlateBrush.generated.h"

/** A picture of the user interface, and how it is drawn. */
USTRUCT(BlueprintType)
struct SLATE_API FSlateBrush
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Brush)
	FVector2D ImageSize = FVector2D(32.0, 32.0);

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Brush)
	FLinearColor TintColor = FLinearColor::White;

	UObject* GetResourceObject() const { return ResourceObject; }
	void SetResourceObject(UObject* InResourceObject) { ResourceObject = InResourceObject; }

private:
	/** A texture or a material. */
	UPROPERTY(EditAnywhere, Category=Brush)
	TObjectPtr<UObject> ResourceObject;
};
