// Texts in the world that are cut at the edges of a box.

#include "Components/BoxComponent.h"
#include "Engine/Font.h"
#include "Engine/Texture2D.h"
#include "FindActor.h"
#include "Materials/Material.h"
#include "SetValue.h"
#include "UI/KRBoundedTextRenderComponent.h"
#include "WorldFixture.h"
#include "SeedOf.h"

// Supplies a font with awkward characters and random texts made from them. Each test gets its own
// instance, so a test may alter its font.
class BoundedText : public FWorldFixture
{
public:
	/** Makes a font whose characters all have their own size and place on one of two textures. */
	static UFont* MakeFont()
	{
		UFont* const Font = NewObject<UFont>();
		Font->Textures = { UTexture2D::CreateTransient(512, 256), UTexture2D::CreateTransient(128, 1024) };
		Font->Kerning = 2;
		// Sizes follow from the code, so a mixed-up character shows: 'a' is 97 and gets a width of
		// 10 + 97 % 13 = 16, a height of 20 + 97 % 7 = 26 and texture 97 % 2 = 1. '-' has no
		// width, '_' no height, and '#' names a texture that the font does not have.
		for (int32 Code = 0; Code < 128; ++Code)
		{
			FFontCharacter& Character = Font->Characters.AddDefaulted_GetRef();
			Character.StartU = Code;
			Character.StartV = 2 * Code;
			Character.USize = Code == '-' ? 0 : 10 + Code % 13;
			Character.VSize = Code == '_' ? 0 : 20 + Code % 7;
			Character.VerticalOffset = Code % 5;
			Character.TextureIndex = Code == '#' ? 7 : uint8(Code % 2);
		}
		return Font;
	}
	static FString MakeText(FRandomStream& Random)
	{
		static const TCHAR* const Parts[] = { TEXT("tin"), TEXT(" "), TEXT("\n"), TEXT("<br>"), TEXT("A-_#b"), TEXT("ж"), TEXT("ORE") };
		FString Text;
		// Joins 0 to 11 parts, so the text may be empty. The parts include two kinds of line break
		// and a letter beyond the 128 codes of the font.
		for (int32 Index = Random.RandHelper(12); Index > 0; --Index)
		{
			Text += Parts[Random.RandHelper(UE_ARRAY_COUNT(Parts))];
		}
		return Text;
	}

	const TStrongObjectPtr<UFont> Font{ MakeFont() };
};

TEST_F(BoundedText, StaysInItsBoxAndKeepsItsShareOfTheTexture)
{
	FRandomStream Random(SeedOf(4));
	int32 NumCut = 0;
	for (int32 Round = 0; Round < 2000; ++Round)
	{
		FBoundedTextLayout Layout;
		Layout.Horizontal = FBoundedTextLayout::EAlignment(Random.RandHelper(3));
		Layout.Vertical = FBoundedTextLayout::EAlignment(Random.RandHelper(3));
		Layout.XScale = Random.FRandRange(0.2f, 3.f);
		Layout.YScale = Random.FRandRange(0.2f, 3.f);
		FBoundedTextBox Box;
		Box.HalfExtent = FVector(1, Random.FRandRange(1.f, 100.f), Random.FRandRange(1.f, 100.f));
		Box.TextOffsetY = Random.FRandRange(-50.f, 50.f);
		Box.TextOffsetZ = Random.FRandRange(-50.f, 50.f);
		for (const FBoundedTextGlyph& Whole : LayOutBoundedText(MakeText(Random), Font.Get(), Layout))
		{
			FBoundedTextGlyph Glyph = Whole;
			ClipBoundedTextGlyph(Glyph, Box);
			for (int32 Axis = 0; Axis < 2; ++Axis)
			{
				// In the space of the text's parent, the picture is mirrored.
				const float Offset = Axis ? Box.TextOffsetZ : Box.TextOffsetY;
				const float Limit = float(Axis ? Box.HalfExtent.Z : Box.HalfExtent.Y) + 0.001f;
				ASSERT_LE(FMath::Abs(Offset - Glyph.Min[Axis]), Limit) << Round;
				ASSERT_LE(FMath::Abs(Offset - Glyph.Max[Axis]), Limit) << Round;

				const float Size = Whole.Max[Axis] - Whole.Min[Axis];
				const float Kept = Glyph.Max[Axis] - Glyph.Min[Axis];
				// A character without width or height invites a division of zero by zero when its
				// share is computed.
				ASSERT_FALSE(FMath::IsNaN(Glyph.TextureMin[Axis]) || FMath::IsNaN(Glyph.TextureSize[Axis]));
				if (Size > 0.f && Kept > 0.f)
				{
					// Cutting must move the texture along: a glyph 16 wide that loses 4 at its
					// lower end keeps 12 / 16 = 0.75 of its texture width and starts 4 / 16 = 0.25
					// further in.
					ASSERT_NEAR(Glyph.TextureSize[Axis] / Whole.TextureSize[Axis], Kept / Size, 0.001f);
					ASSERT_NEAR(
						(Glyph.TextureMin[Axis] - Whole.TextureMin[Axis]) / Whole.TextureSize[Axis], (Glyph.Min[Axis] - Whole.Min[Axis]) / Size, 0.001f);
					NumCut += Kept < Size;
				}
			}
		}
	}
	// Each cut axis counts once. Were the boxes too large to cut anything, the checks above would
	// prove little.
	EXPECT_GT(NumCut, 1000);
}

TEST_F(BoundedText, IsMeshedOnceForEachRenderState)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start"), { NM_Standalone });
	AActor* const Sign = World->SpawnActor<AActor>();
	UBoxComponent* const Box = NewObject<UBoxComponent>(Sign);
	Box->InitBoxExtent(FVector(1, 25, 100));
	Box->SetWorldScale3D(FVector(1, 2, 1));
	UKRBoundedTextRenderComponent* const Text = NewObject<UKRBoundedTextRenderComponent>(Sign);
	Text->Font = Font.Get();
	Text->HorizontalAlignment = EHTA_Center;
	// Makes the scale WorldSize * InvDefaultSize equal to 1, so that widths come out in units of
	// the font.
	Text->InvDefaultSize = 1.f / Text->WorldSize;
	Text->SetText(FText::FromString(TEXT("aaaaaaaaaa")));

	const auto GetWidth = [Text]
	{
		// Registering again builds a new scene proxy from the present state. Proxies fetched
		// earlier must not be used after a call.
		Text->UnregisterComponent();
		Text->RegisterComponent();
		const auto& Proxy = static_cast<const FBoundedTextRenderSceneProxy&>(*Text->GetSceneProxy());
		float Min = MAX_flt, Max = -MAX_flt;
		for (const auto& Vertex : Proxy.GetVertices())
		{
			Min = FMath::Min(Min, Vertex.Position.Y);
			Max = FMath::Max(Max, Vertex.Position.Y);
		}
		EXPECT_EQ(Proxy.GetIndices().Num(), Proxy.GetVertices().Num() / 4 * 6);
		return Max - Min;
	};
	// Ten letters of width 16 and nine gaps of kerning 2 make 178. The box assigned next is 2 * 25
	// * 2 = 100 wide, so it cuts the centred text on both sides.
	const float FullWidth = 10 * (10 + 'a' % 13) + 9 * 2;
	EXPECT_EQ(GetWidth(), FullWidth);
	Text->AssignBoundingBox(Box);
	EXPECT_EQ(GetWidth(), 100.f);
	Box->SetWorldScale3D(FVector(1, -2, 1));
	EXPECT_EQ(GetWidth(), 100.f) << "A mirrored box is as large.";

	// Raised to the upper edge, the text loses what would stand over it.
	Text->SetRelativeLocation(FVector(0, 0, 90));
	// The box ends at 100 and the text stands at 90, so letters 26 high do not fit under the edge.
	// Vertices are relative to the text, hence the 90 added below.
	Text->VerticalAlignment = EVRTA_TextBottom;
	GetWidth();
	float Top = -MAX_flt, Bottom = MAX_flt;
	for (const auto& Vertex : static_cast<const FBoundedTextRenderSceneProxy&>(*Text->GetSceneProxy()).GetVertices())
	{
		Top = FMath::Max(Top, 90.f + Vertex.Position.Z);
		Bottom = FMath::Min(Bottom, 90.f + Vertex.Position.Z);
	}
	EXPECT_EQ(Top, 100.f);
	EXPECT_LT(Bottom, 90.f);

	Text->AssignBoundingBox(nullptr);
	EXPECT_EQ(static_cast<const FBoundedTextRenderSceneProxy&>(*Text->GetSceneProxy()).GetVertices().Num(), 40);

	UMaterial* const Decal = NewObject<UMaterial>();
	Decal->MaterialDomain = MD_DeferredDecal;
	Text->TextMaterial = Decal;
	// 16 bits reach 65536 vertices, which is 16384 letters of the 20001. The 'b' lies on the other
	// texture but falls behind the limit, so one batch remains.
	Text->SetText(FText::FromString(FString::ChrN(20000, u'a') + TEXT("b")));
	GetWidth();
	const auto& Proxy = static_cast<const FBoundedTextRenderSceneProxy&>(*Text->GetSceneProxy());
	EXPECT_EQ(Proxy.GetVertices().Num(), 65536) << "The indices have 16 bits.";
	EXPECT_EQ(Proxy.GetTextBatches().Num(), 1);
	EXPECT_NE(Proxy.GetMaterial(), Decal);

	// Comes last, because this font can no longer be laid out once it is a runtime font.
	Font->FontCacheType = EFontCacheType::Runtime;
	EXPECT_TRUE(LayOutBoundedText(TEXT("a"), Font.Get(), FBoundedTextLayout()).IsEmpty());
	EXPECT_TRUE(LayOutBoundedText(TEXT("a"), nullptr, FBoundedTextLayout()).IsEmpty());
}
