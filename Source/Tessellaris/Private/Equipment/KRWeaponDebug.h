#pragma once

/** Returns whether the console variable KRWeapon.Debug is set. The charged weapon and the object scanner then draw where they point. */
bool IsWeaponDebugEnabled();
