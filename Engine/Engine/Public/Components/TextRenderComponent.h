#pragma once

#include "Components/PrimitiveComponent.h"
#include "TextRenderComponent.generated.h"

class UFont;
class UMaterialInterface;

UENUM(BlueprintType)
enum EHorizTextAligment : int
{
	EHTA_Left,
	EHTA_Center,
	EHTA_Right,
};

UENUM(BlueprintType)
enum EVerticalTextAligment : int
{
	EVRTA_TextTop,
	EVRTA_TextCenter,
	EVRTA_TextBottom,
	EVRTA_QuadTop,
};

/** Shows a text in the world. A shell: it keeps its settings, and only a subclass has a scene proxy. */
UCLASS(ClassGroup=Rendering, hidecategories=(Object, LOD, Physics, TextureStreaming, Activation, Collision), meta=(BlueprintSpawnableComponent))
class ENGINE_API UTextRenderComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	FText Text;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	TObjectPtr<UMaterialInterface> TextMaterial;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	TObjectPtr<UFont> Font;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	TEnumAsByte<EHorizTextAligment> HorizontalAlignment = EHTA_Left;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	TEnumAsByte<EVerticalTextAligment> VerticalAlignment = EVRTA_TextBottom;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	FColor TextRenderColor = FColor::White;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	float XScale = 1.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	float YScale = 1.f;

	/** The height of the text, in world units. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	float WorldSize = 26.f;

	/** One divided by the height of the font, in pixels. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	float InvDefaultSize = 1.f / 26.f;

	/** These two are added to each character, in pixels of the font. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	float HorizSpacingAdjust = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=Text)
	float VertSpacingAdjust = 0.f;

	UFUNCTION(BlueprintCallable, Category="Rendering|Components|TextRender")
	void SetText(const FText& Value)
	{
		Text = Value;
		MarkRenderStateDirty();
	}

	/** Returns null for a component that draws nothing. */
	virtual FPrimitiveSceneProxy* CreateSceneProxy() { return nullptr; }

protected:
	/** Creates the scene proxy, except on a dedicated server. */
	virtual void OnRegister() override;
	virtual void OnUnregister() override;
};
