/*
 * Paints the compass widget without a screen and compares the recorded draw elements with expected
 * texts. The fixture connects a client, gives its player a HUD and builds the widget. A test fills
 * the HUD's list of entries, and painting turns each element into its layer, pixel position, size
 * and alpha. The elements stay available afterwards, so that a test can also look at brushes and
 * shaped text.
 */
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"
#include "Layout/SlateRect.h"
#include "Rendering/DrawElements.h"
#include "RepresentationFixture.h"
#include "Styling/WidgetStyle.h"
#include "Types/PaintArgs.h"
#include "Blueprint/WidgetTree.h"
#include "UI/KRCompassWidget.h"
#include "UI/KRUserWidget.h"
#include "UI/KRHUD.h"

namespace
{
	constexpr int32 FirstLayer = 10;

	/** A compass in an area of 1000 by 200 units, so that its strip runs from (100, 100) to (900, 100). */
	class FCompassTest : public FRepresentationFixture
	{
	protected:
		FCompassTest()
		{
			FSlateApplication::Create();
			World.GetPlayer()->MyHUD = HUD;
			Widget->FontInfo.Size = 20.f;
		}
		virtual ~FCompassTest() override { FSlateApplication::Shutdown(); }

		/** Paints the compass. Returns "layer:x,y widthxheight alpha" for each element, in pixels, and the layer that the widget returned. */
		FString Paint(float Scale = 1.f)
		{
			// Clears what the last paint recorded, so that the result and later indices refer to
			// this paint alone.
			Elements = {};
			const FGeometry Geometry = FGeometry::MakeRoot(FVector2f(1000.f, 200.f), FSlateLayoutTransform(Scale));
			const int32 LastLayer = Widget->TakeWidget()->Paint(FPaintArgs(), Geometry, FSlateRect(), Elements, FirstLayer, FWidgetStyle(), true);
			FString Result;
			for (const FRecordedDrawElement& Element : Elements.RecordedElements)
			{
				const FPaintGeometry& Place = Element.Geometry;
				const FVector2f Size = Place.GetLocalSize() * Place.DrawScale;
				Result += FString::Printf(TEXT("%d:%.0f,%.0f %.0fx%.0f %.2f%s | "), Element.Layer, Place.DrawPosition.X, Place.DrawPosition.Y, Size.X, Size.Y,
					Element.Tint.A, Element.Glyphs ? *(TEXT(" ") + Element.Glyphs->GetShapedText()) : TEXT(""));
			}
			return Result + FString::FromInt(LastLayer);
		}

		// Members are initialised in this order, before the constructor's body: the HUD needs the
		// world, and the widget needs its player.
		FTestWorld& World = Connect(Open());
		AKRHUD* HUD = World->SpawnActor<AKRHUD>();
		UKRCompassWidget* Widget = CreateWidget<UUserWidget>(World.GetPlayer(), UKRUserWidget::StaticClass())->WidgetTree->ConstructWidget<UKRCompassWidget>();
		FSlateWindowElementList Elements;
	};

	/** Returns an opaque entry with an icon of 40 by 30 and an effect of 100 by 80, changed by the function. */
	FCompassEntry Entry(float Offset, const TFunction<void(FCompassEntry&)>& Change = nullptr)
	{
		FCompassEntry Result;
		Result.Offset = Offset;
		Result.Alpha = 1.f;
		Result.Text = FText::FromString(TEXT("Clay"));
		Result.Brush.ImageSize = FVector2D(40, 30);
		Result.EffectBrush.ImageSize = FVector2D(100, 80);
		if (Change)
		{
			Change(Result);
		}
		return Result;
	}

	void Name(FCompassEntry& Each) { Each.bShouldShowName = true; }
	void AddEffect(FCompassEntry& Each) { Each.bHasEffect = true; }
	void Enlarge(FCompassEntry& Each)
	{
		// The icon grows to 80 by 60, and the alignment shifts it by -0.5 * 60 = -30, from 100 up
		// to 70. The effect keeps its size and stays centred on the icon.
		Each.Scale = 2.f;
		Each.HeightAlignment = -0.5f;
		Each.Alpha = 0.5f;
		Each.bHasEffect = Each.bShouldShowName = true;
	}
}

TEST_F(FCompassTest, EntriesAreDrawnAtTheirPlacesAndOnTheirLayers)
{
	// An entry's centre lies at 100 + 800 * offset, with the offset held between 0 and 1. So 1.7
	// counts as 1, and an icon 40 wide starts at 900 - 20 = 880. Effects go on the first layer,
	// 10. Icons start at 10 plus the number of entries, even if one is too faint to be drawn, and
	// the label's box and text follow on top.
	const std::pair<TArray<FCompassEntry>, const TCHAR*> Cases[] = {
		{ {}, TEXT("10") },
		{ { Entry(-1.f), Entry(1.7f) }, TEXT("12:80,100 40x30 1.00 | 13:880,100 40x30 1.00 | 13") },
		{ { Entry(0.5f, [](FCompassEntry& Each) { Each.Alpha = 0.0005f; }), Entry(0.25f) }, TEXT("12:280,100 40x30 1.00 | 12") },
		{ { Entry(0.f), Entry(0.5f, AddEffect) }, TEXT("12:80,100 40x30 1.00 | 10:450,75 100x80 1.00 | 13:480,100 40x30 1.00 | 13") },
		{ { Entry(0.5f, [](FCompassEntry& Each) { Each.bEffectVisible = !(Each.bHasEffect = true); }) }, TEXT("11:480,100 40x30 1.00 | 11") },
		// The named entry comes last, and of two only the later one is drawn.
		{ { Entry(0.f, Name), Entry(0.5f, Name), Entry(1.f) },
			TEXT("13:880,100 40x30 1.00 | 14:480,100 40x30 1.00 | 15:475,113 50x30 0.75 | 16:480,118 40x20 1.00 Clay | 16") },
		{ { Entry(0.5f, Enlarge) }, TEXT("10:450,60 100x80 0.50 | 11:460,70 80x60 0.50 | 12:475,96 50x30 0.75 | 13:480,101 40x20 1.00 Clay | 13") },
		{ { Entry(0.5f, [](FCompassEntry& Each) { Name(Each), Each.Text = FText(); }) }, TEXT("11:480,100 40x30 1.00 | 11") },
		{ { Entry(0.5f, [](FCompassEntry& Each) { Name(Each), Each.bCanShowName = false; }) }, TEXT("11:480,100 40x30 1.00 | 11") },
	};
	for (const auto& [Entries, Drawn] : Cases)
	{
		HUD->GetCompassEntries() = Entries;
		EXPECT_EQ(Paint(), Drawn);
	}
}

TEST_F(FCompassTest, LabelIsShapedOnceForEachScale)
{
	HUD->GetCompassEntries() = { Entry(0.5f, Name) };
	Paint();
	// Element 0 is the icon, 1 the label's box and 2 its text. Holding the pointer keeps the first
	// sequence alive, so a newly shaped one cannot reuse its address and pass for it.
	const FShapedGlyphSequencePtr First = Elements.RecordedElements[2].Glyphs;
	EXPECT_EQ(Elements.RecordedElements[1].Brush->OutlineSettings.CornerRadii.W, 7.5);
	Paint();
	EXPECT_EQ(Elements.RecordedElements[2].Glyphs.Get(), First.Get());

	EXPECT_EQ(Paint(2.f), TEXT("11:960,200 80x60 1.00 | 12:950,226 100x60 0.75 | 13:960,236 80x40 1.00 Clay | 13"));
	const FShapedGlyphSequencePtr Second = Elements.RecordedElements[2].Glyphs;
	// At double scale the text is shaped anew, 80 wide, and not stretched from 40.
	EXPECT_EQ(Second->GetMeasuredWidth(), 80);
	Paint(2.f);
	EXPECT_EQ(Elements.RecordedElements[2].Glyphs.Get(), Second.Get());
}

TEST_F(FCompassTest, StripFollowsTheWidgetsAnchorAndWidthAndHidesWithTheHUD)
{
	// The anchor lies at 0.25 * 1000 = 250, so the strip runs from 50 to 450 and the last icon
	// starts at 430.
	Widget->CompassAnchorPoint = FVector2f(0.25f, 0.f);
	Widget->CompassWidth = 400.f;
	HUD->GetCompassEntries() = { Entry(1.f) };
	EXPECT_EQ(Widget->TakeWidget()->GetDesiredSize(), FVector2D(400, 0));

	// Each mode must hide the compass by itself, so it is switched off again before the next one
	// is tried.
	for (const auto SetMode : { &AKRHUD::SetHiddenHUDMode, &AKRHUD::SetTavriMode, &AKRHUD::SetPartialTavriMode })
	{
		EXPECT_EQ(Paint(), TEXT("11:430,0 40x30 1.00 | 11"));
		(HUD->*SetMode)(true);
		EXPECT_EQ(Paint(), TEXT("10"));
		(HUD->*SetMode)(false);
	}
	// Without a HUD nothing is drawn and the layer comes back unchanged.
	World.GetPlayer()->MyHUD = nullptr;
	EXPECT_EQ(Paint(), TEXT("10"));
}
