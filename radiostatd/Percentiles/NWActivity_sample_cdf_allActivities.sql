-- SAMPLE DATA. These figures are invented, not measured: they let the percentile request work until a real
-- distribution is installed in their place. The build makes the database of the same name from this file.

CREATE TABLE about (note TEXT);
INSERT INTO about VALUES ('Sample data: invented, not measured.');

-- Each statistic at a few percentiles.
CREATE TEMP TABLE anchor (percentile, rssi, snr, cca, txRetryPercent, rxRetryPercent, txPhyRate, rxPhyRate);
INSERT INTO anchor VALUES
  (99, -30, 62, 90, 60, 50, 1200, 1200),
  (90, -42, 50, 55, 30, 24,  866,  866),
  (75, -50, 42, 35, 17, 13,  585,  650),
  (50, -58, 34, 20,  9,  7,  300,  351),
  (25, -67, 25, 11,  4,  3,  144,  173),
  (10, -74, 18,  6,  2,  1,   65,   72),
  ( 1, -85,  7,  1,  0,  0,    6,    6);

-- One row for each percentile from the 99th down, on straight lines between the anchors.
CREATE TABLE NWActivity_sample_cdf_allActivities AS
WITH RECURSIVE
  step(p) AS (SELECT 99 UNION ALL SELECT p - 1 FROM step WHERE p > 1),
  span AS (SELECT p, (SELECT max(percentile) FROM anchor WHERE percentile <= p) AS below,
                     (SELECT min(percentile) FROM anchor WHERE percentile >= p) AS above FROM step),
  part AS (SELECT *, 1.0 * (p - below) / max(above - below, 1) AS share FROM span)
SELECT low.rssi           + share * (high.rssi           - low.rssi)           AS rssi,
       low.snr            + share * (high.snr            - low.snr)            AS snr,
       low.cca            + share * (high.cca            - low.cca)            AS cca,
       low.txRetryPercent + share * (high.txRetryPercent - low.txRetryPercent) AS txRetryPercent,
       low.rxRetryPercent + share * (high.rxRetryPercent - low.rxRetryPercent) AS rxRetryPercent,
       low.txPhyRate      + share * (high.txPhyRate      - low.txPhyRate)      AS txPhyRate,
       low.rxPhyRate      + share * (high.rxPhyRate      - low.rxPhyRate)      AS rxPhyRate
FROM part JOIN anchor AS low ON low.percentile = below JOIN anchor AS high ON high.percentile = above
ORDER BY p DESC;
