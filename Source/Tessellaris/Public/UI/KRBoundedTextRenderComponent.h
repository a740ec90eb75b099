#pragma once

#include "Components/TextRenderComponent.h"
#include "PrimitiveSceneProxy.h"
#include "UI/KRBoundedText.h"
#include "UObject/StrongObjectPtr.h"
#include "KRBoundedTextRenderComponent.generated.h"

class UBoxComponent;

/** A text in the world that is cut at the edges of a box, so that it never spills over the edges of a sign. */
UCLASS( config = Engine )
class TESSELLARIS_API UKRBoundedTextRenderComponent : public UTextRenderComponent
{
	GENERATED_BODY()

public:
	/** Names the box, or none. It takes effect when the render state of the component is created the next time. */
	UFUNCTION( BlueprintCallable, Category = "Text" )
	void AssignBoundingBox( UBoxComponent* boxComponent ) { mBoundingBox = boxComponent; }
	UBoxComponent* GetBoundingBox() const { return mBoundingBox; }

	FPrimitiveSceneProxy* CreateSceneProxy() override;

private:
	UPROPERTY()
	TObjectPtr<UBoxComponent> mBoundingBox;
};

/** The renderer's copy of a bounded text. It takes all it needs from the component when it is created, and then builds its mesh once. */
class TESSELLARIS_API FBoundedTextRenderSceneProxy : public FPrimitiveSceneProxy
{
public:
	/** A mesh has at most this many glyphs, because its indices have 16 bits. The text ends there. */
	static constexpr int32 MaxNumGlyphs = 16384;

	struct FTextVertex
	{
		FVector3f Position;
		FVector2f TextureCoordinate;
	};

	/** The part of the mesh whose glyphs lie on one texture of the font. */
	struct FTextBatch
	{
		int32 FirstIndex = 0;
		int32 NumIndices = 0;
		int32 FirstVertex = 0;
		int32 NumVertices = 0;
		int32 TextureIndex = 0;
	};

	explicit FBoundedTextRenderSceneProxy( const UKRBoundedTextRenderComponent& component );

	void CreateRenderThreadResources() override;

	const TArray<FTextVertex>& GetVertices() const { return mVertices; }
	const TArray<uint16>& GetIndices() const { return mIndices; }
	const TArray<FTextBatch>& GetTextBatches() const { return mTextBatches; }
	const UMaterialInterface* GetMaterial() const { return mMaterial.Get(); }
	FColor GetTextColor() const { return mTextColor; }

private:
	void AddGlyph( const FBoundedTextGlyph& glyph );

	FString mText;
	TStrongObjectPtr<const UFont> mFont;
	TStrongObjectPtr<const UMaterialInterface> mMaterial;
	FColor mTextColor;
	FBoundedTextLayout mLayout;
	FBoundedTextBox mBox;

	TArray<FTextVertex> mVertices;
	TArray<uint16> mIndices;
	TArray<FTextBatch> mTextBatches;
};
