#pragma once

#include "Components/PrimitiveComponent.h"
#include "BillboardComponent.generated.h"

class UTexture2D;

/** Shows a texture that always faces the camera. This is a shell: it draws nothing. */
UCLASS(ClassGroup=Rendering, meta=(BlueprintSpawnableComponent))
class ENGINE_API UBillboardComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Sprite)
	TObjectPtr<UTexture2D> Sprite;
};
