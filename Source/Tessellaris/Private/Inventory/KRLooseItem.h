#pragma once

class AActor;

namespace KRLooseItem
{
	/**
	 * Keeps an item that lies on the ground within the reach of players, from its BeginPlay on. It falls when the building below it is dismantled, and
	 * moves aside when one appears around it. Does nothing on a client.
	 */
	void KeepWithinReach( AActor& item );
}
