/*
 * Opens the scanner menu of a bell in a client's hand by key, and checks that it closes both when
 * the key is released and when the bell is put away.
 */
#include "Equipment/KRObjectScanner.h"
#include "HandsFixture.h"
#include "SetValue.h"
#include "Buildings.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"

namespace
{
	class BellMenus : public FHandsFixture
	{
	public:
		static UKRInteractWidget* GetMenu(AKRObjectScanner* Bell) { return ValueOf<TObjectPtr<UKRInteractWidget>>(Bell, TEXT("mScannerMenuWidget")); }
	};
}

TEST_F(BellMenus, StayOpenWhileTheKeyIsHeldAndTheBellIsInHand)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRPlayerController* const Controller = Ada.Own->GetKRPlayerController();
	SetValue<TObjectPtr<UKRGameUI>>(Controller->GetHUD<AKRHUD>(), TEXT("mGameUI"), CreateWidget<UKRGameUI>(Controller, UKRGameUI::StaticClass()));
	Slot(Ada.OnServer, FInventoryStack(1, LoadContentClass(TEXT("Map/Desc_SeekerBell"))));
	// The bell is slotted on the server but read from the client's own character, so it needs time
	// to arrive there.
	Advance(1);
	AKRObjectScanner* const Bell = Cast<AKRObjectScanner>(HeldBy(Ada.Own));
	ASSERT_TRUE(Bell);

	KeysOf(Ada).Press(EKeys::T);
	Advance(0.3);
	ASSERT_TRUE(GetMenu(Bell));
	EXPECT_EQ(GetMenu(Bell)->mInteractObject, Bell);
	KeysOf(Ada).Release(EKeys::T);
	Advance(0.3);
	EXPECT_FALSE(GetMenu(Bell));

	KeysOf(Ada).Press(EKeys::T);
	Advance(0.3);
	ASSERT_TRUE(GetMenu(Bell));
	// The key is still held here, so the menu must close through UnEquip itself.
	Bell->UnEquip();
	EXPECT_FALSE(GetMenu(Bell)) << "The key no longer reaches the bell.";
}
